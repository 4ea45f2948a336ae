/*
 * Checks the way from a template to its form and back to stored text: which fields a type keeps,
 * which rows of variables count, when rows come and go, and what content is refused.
 */
import { expect, test } from 'vitest'
import { normalizeSmartTemplate } from '#core/smartTemplate'
import { dataOf, formOf, namesIn, problemOf, rowsOf, variablesText } from './form'

const form = (templateType: string, content: object = {}, variables = {}) =>
  formOf(normalizeSmartTemplate({ name: '模板', templateType, templateData: content, variables }))

// LATER is a type without fields of its own, so its content comes back untouched, while GOAL makes
// the number 12 of the text.
test.each([
  ['TASK', { title: '做', description: '', priority: 1 }],
  ['GOAL', { title: '做', description: '', targetCount: 12 }],
  ['DIARY', { content: '写' }],
  ['SCHEDULE', { title: '做', location: '', description: '' }],
  ['MEMO', { title: '做', content: '写' }],
  ['LATER', { title: '做', content: '写', targetCount: '12 次' }],
])('a template of type %s holds its own fields, whatever was written for another', (type, expected) => {
  expect(JSON.parse(dataOf(form(type, { title: '做', content: '写', targetCount: '12 次' })))).toEqual(expected)
})

test('of two rows with the same name the later one counts, one without a name doesn’t', () => {
  // Trimmed, the first and third are both "date", and the third wins with "2".
  const variables = ['date', ' ', ' date '].map((name, i) => ({ name, defaultValue: `${i}` }))
  expect(variablesText({ variables })).toBe('{"date":"2"}')
})

test('rows follow the names in the texts, and nothing that was written in one is lost', () => {
  const page = form('TASK', { title: '{{旧}}' }, { 自己写的: '' })
  const write = (title: string) => {
    // Has to be read before the title changes: a row goes only if its name was in the texts until
    // now.
    const before = namesIn(page)
    page.content.title = title
    page.variables = rowsOf(page, namesIn(page), before)
    return page.variables.map(({ name }) => name)
  }
  // The row of 旧 was empty and goes with its name; 自己写的 never stood in a text, so it stays though
  // empty.
  expect(write('{{a}} {{b}}')).toEqual(['自己写的', 'a', 'b'])
  page.variables[2]!.defaultValue = '乙'
  expect(write('{{ab}}')).toEqual(['自己写的', 'b', 'ab'])
})

test('content that is edited as it stands has to be JSON', () => {
  const page = form('LATER', { a: 1 })
  expect(problemOf(page)).toBeUndefined()
  page.content.raw = '{'
  expect(problemOf(page)).toBe('模板数据格式错误')
})
