/*
 * Checks the way of a smart template from its stored JSON text to a record: which variables it
 * asks for, how their values get into the texts, and what dates and times a goal or a lesson is
 * given. Picking a template's sign and finding templates in a list are covered too. The moment is
 * passed in as text, so no result hangs on the real clock.
 */
import { expect, test } from 'vitest'
import {
  findTemplates,
  type LessonTime,
  normalizeSmartTemplate,
  questionsOf,
  recordFrom,
  templateSign,
} from './smartTemplate'
import type { Fields } from './value'

const template = (content: Fields, variables: unknown = {}, rest: object = {}) =>
  normalizeSmartTemplate({ name: '模板', templateData: JSON.stringify(content), variables, ...rest })
const make = (
  templateType: 'TASK' | 'GOAL' | 'SCHEDULE',
  content: Fields,
  values = {},
  now = '2027-01-03T09:30:00',
  lesson?: LessonTime,
) => recordFrom({ ...template(content), templateType }, values, now, lesson)

test('values go into the texts letter for letter, and none is read as a variable', () => {
  // Quotes and a line break would spoil JSON text, "$&" means something to String.replace, and
  // {{date}} inside a value would be filled in by a second pass. All of it has to come out
  // unchanged.
  const values = { 项目名: '"A" & {{date}}\n$&', date: '今天', constructor: 'x' }
  expect(
    make('TASK', { title: '做 {{ 项目名 }}', description: '{{date}}{{没有}}{{ }}{{', priority: 2 }, values),
  ).toEqual({
    title: '做 "A" & {{date}}\n$&',
    description: '今天{{ }}{{',
    priority: 2,
  })
  // Without a value the title comes out empty, so the template's own name takes its place.
  expect(make('TASK', { title: '{{项目名}}' })).toMatchObject({ title: '模板', priority: 1 })
  // A name that every object inherits counts as a variable without a value.
  expect(make('TASK', { title: '{{toString}}!' })).toMatchObject({ title: '!' })
})

// The first day counts: 12 check-ins from 3 January end on the 14th, 30 on 1 February. That day is
// a Sunday, hence weekDay 7. After 23:10 the next full hour would be midnight, so the course gets
// the last full hour that ends before it, 22:00 to 23:00.
test.each([
  ['a goal has a day for each check-in', 'GOAL', { targetCount: '12 次' }, '09:30', ['2027-01-03', '2027-01-14', 12]],
  ['30, where no count is told', 'GOAL', { targetCount: 0 }, '09:30', ['2027-01-03', '2027-02-01', 30]],
  [
    'one that ends on its first day couldn’t be saved',
    'GOAL',
    { targetCount: 1 },
    '09:30',
    ['2027-01-03', '2027-01-04', 1],
  ],
  ['a course begins with the next full hour', 'SCHEDULE', {}, '09:30', [7, '10:00:00', '11:00:00']],
  ['and ends on its day', 'SCHEDULE', {}, '23:10', [7, '22:00:00', '23:00:00']],
] as const)('%s', (_what, type, content, time, expected) => {
  const record = make(type, content, {}, `2027-01-03T${time}:00`)
  const names = type === 'GOAL' ? ['startDate', 'endDate', 'targetValue'] : ['weekDay', 'startTime', 'endTime']
  expect(names.map(name => record[name])).toEqual(expected)
})

// An hour after 23:10 would lie in the next day, so the lesson is cut off at 23:59.
test.each([
  ['18:30:00', '19:30:00'],
  ['23:10:00', '23:59:00'],
])('a lesson is when its user said, for an hour: from %s to %s', (startTime, endTime) => {
  const lesson = { weekDay: 2, startTime }
  expect(make('SCHEDULE', {}, {}, undefined, lesson)).toMatchObject({ ...lesson, endTime })
})

test('it asks for the variables that it names, and for those that only its texts hold', () => {
  const now = '2027-01-03T09:30:00'
  // `{{title}` lacks a closing brace and so names no variable.
  const content = { title: '{{a}} {{date}} {{week}}', description: '{{ a }}{{title}' }
  const asked = (variables: unknown) => questionsOf(template(content, variables), now)
  // The declared variables come first, then those found in the texts, each once. A declared value
  // for date goes before the one worked out from the clock.
  expect(asked({ b: '乙', date: '明天' })).toMatchObject([
    { name: 'b', usual: '乙', isRequired: true },
    { name: 'date', usual: '明天', isRequired: false },
    { name: 'a', usual: '', isRequired: true, about: '自定义变量' },
    { name: 'week', usual: '第53周' },
  ])
  // 2 January 2027 still lies in week 53 of 2026, so the year beside the week has to be 2026.
  const review = template({ title: '{{year}}年{{week}}回顾', description: '{{想法}}' })
  const told = questionsOf(review, '2027-01-02T09:30:00')
  expect(told.map(({ usual, isLong }) => [usual, isLong])).toEqual([
    ['2026', false],
    ['第53周', false],
    ['', true],
  ])
  expect(asked('["b", " a "]').map(({ name }) => name)).toEqual(['b', 'a', 'date', 'week'])
  // Variables that can't be parsed count as none, and the texts alone tell what to ask.
  expect(asked('{broken').map(({ name, usual }) => name + usual)).toEqual(['a', 'date2027-01-03', 'week第53周'])
})

// Addresses elsewhere and paths that climb out of /static are not shown as pictures; the name's
// first letter, in capitals, stands in.
test.each([
  ['📋', { picture: '', text: '📋' }],
  ['/static/tallo/feature-goal.svg', { picture: '/static/tallo/feature-goal.svg', text: '' }],
  ['https://example.com/a.png', { picture: '', text: 'A' }],
  ['/static/../api/infra/file/a.png', { picture: '', text: 'A' }],
  ['', { picture: '', text: 'A' }],
])('a template is marked by an emoji or one of the app’s own pictures: %s', (icon, sign) => {
  expect(templateSign({ icon, name: 'abc' })).toEqual(sign)
})

test('templates are found by category, type and words, and sorted', () => {
  const list = [
    { id: 1, name: '周报', category: 'WORK', usageCount: 5, tags: ['总结'], createTime: '2027-01-01T00:00:00' },
    { id: 2, name: '跑步', category: 'HEALTH', templateType: 'GOAL', averageRating: 4 },
    { id: 3, name: 'Run', category: 'HEALTH', description: '跑', createTime: '2027-01-02T00:00:00' },
  ].map(normalizeSmartTemplate)
  const found = (search: Parameters<typeof findTemplates>[1]) => findTemplates(list, search).map(({ id }) => id)
  // Newest first; the one without a createTime comes last.
  expect(found({})).toEqual([3, 1, 2])
  expect(found({ category: 'HEALTH', type: 'GOAL' })).toEqual([2])
  // Case doesn't matter, and tags are searched only when asked for.
  expect([found({ keyword: 'rUN' }), found({ keyword: '总结' }), found({ keyword: '总结', withTags: true })]).toEqual([
    [3],
    [],
    [1],
  ])
  expect([found({ sortBy: 'usageCount' })[0], found({ sortBy: 'rating' })[0]]).toEqual([1, 2])
  // By character code 周 would come before 跑, so this order shows that names are sorted by their
  // sound.
  expect(found({ sortBy: 'name' }).filter(id => id !== 3)).toEqual([2, 1]) // pǎo, zhōu
})
