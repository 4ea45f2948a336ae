/*
 * Tests the template routes through a running server: who may see, apply, rate and change a
 * template, what is counted of it, and what record comes out of it. Most tests share one server
 * with a fixed clock and use new persons to keep their records apart. Public templates are seen
 * across persons, though, so one that a test leaves public shows up in the lists of later tests.
 * The test about taking templates out of public view has a server and data folder of its own.
 */
import { expect, test } from 'vitest'
import type { Fields } from '#core/value'
import { newFolder, shopIn } from '../shop/testing'
import { ruleOf, startServer } from '../testing'

const base = '/tallora/smart-template'
const { person } = await startServer({ clock: () => Date.parse('2027-01-03T01:30:00Z') })
type Person = Awaited<ReturnType<typeof person>>
/**
 * Callers give `templateData` as an object; the route wants it as JSON text. Without any it
 * becomes '{}', and other fields given here override the name.
 */
const make = async (user: Person, template: Fields) => {
  const { templateData, ...rest } = template
  const sent = { name: '我的模板', templateData: JSON.stringify(templateData ?? {}), ...rest }
  return user<number>(`POST ${base}/create`, sent)
}
const apply = (user: Person, id: number, values: Fields = {}, headers = {}) =>
  user<{ id: number; type: string }>(`POST ${base}/apply-template?templateId=${id}`, values, headers)
const listOf = async (user: Person, route: string) => (await user<Fields[]>(`GET ${route}`)).data

test('what others made public can be applied and rated, and not changed', async () => {
  const [maker, user] = [await person(), await person()]
  const { data: id } = await make(maker, { templateData: { title: '{{项目名}}' }, isPublic: true })
  const once = { 'change-id': 'change_1' }
  // The quotes would break the JSON if the value were pasted in raw, and `{{date}}` inside a value
  // has to stay as typed. The title below shows both unchanged.
  const made = await apply(user, id, { 项目名: '"A" & {{date}}' }, once)
  expect(made).toMatchObject({ code: 0, data: { id: expect.any(Number), type: 'TASK' } })
  // The same change id gets the first answer again and makes no second task, which is why
  // `usageCount` is 1 further down.
  expect(await apply(user, id, { 项目名: '"A" & {{date}}' }, once)).toEqual(made)
  expect(await listOf(user, '/tallora/task/list')).toMatchObject([{ id: made.data.id, title: '"A" & {{date}}' }])
  expect(await listOf(maker, '/tallora/task/list')).toEqual([])

  // The user's 5 replaces his 1, so two ratings count, not three: (5 + 2) / 2 = 3.5.
  for (const [who, rating] of [
    [user, 1],
    [user, 5],
    [maker, 2],
  ] as const)
    await who(`POST ${base}/rate-template?templateId=${id}&rating=${rating}`)
  const find = async (who: Person) => (await listOf(who, `${base}/list`)).find(each => each.id === id)
  const figures = { usageCount: 1, ratingCount: 2, averageRating: 3.5, rating: 3.5 }
  expect(await find(user)).toMatchObject({ ...figures, userRating: 5, sharedAs: 'reader' })
  expect(await find(maker)).toMatchObject({ ...figures, userRating: 2, sharedAs: null })
  expect((await user(`POST ${base}/rate-template?templateId=${id}&rating=6`)).code).not.toBe(0)

  await maker(`PUT ${base}/update`, { id, isPublic: false })
  // Once it is private again, others neither find it in their list nor can apply it, although this
  // user has done so before.
  expect([await find(user), (await apply(user, id)).code]).toEqual([undefined, 410])
})

test('what is taken out of public view stays its maker’s, who hears why, and is shown to nobody again', async () => {
  const dataDir = newFolder()
  const { person } = await startServer({ dataDir })
  // The shop's commands work on the same folder as the server, so what they change shows in its
  // next answers.
  const { shop } = shopIn(dataDir, Date.now)
  const [maker, user] = [await person(), await person()]
  const { data: id } = await make(maker, { name: '某某是骗子', isPublic: true })
  expect(shop('published')).toContain(`smartTemplate  ${id}  某某是骗子`)
  shop('unpublish', 'smartTemplate', String(id), '说人是骗子', '没有证据')
  expect(shop('published')).not.toContain('某某')
  expect((await apply(user, id)).code).toBe(410)
  expect(await listOf(maker, '/tallora/notification/list')).toMatchObject([{ content: /说人是骗子 没有证据/ }])
  // Only making it public again is refused. The maker can still rename it, and it stays private.
  expect((await maker(`PUT ${base}/update`, { id, isPublic: true })).msg).toContain('管理员已停止公开')
  await maker(`PUT ${base}/update`, { id, name: '防骗' })
  const mine = (await listOf(maker, `${base}/list`)).find(each => each.id === id)
  expect(mine).toMatchObject({ name: '防骗', isPublic: false })
})

test('the server brings templates of all types, with variables, and each can be applied', async () => {
  const user = await person()
  const system = await listOf(user, `${base}/system`)
  expect(new Set(system.map(({ templateType }) => templateType)).size).toBe(5)
  for (const { id, sharedAs, isSystem, templateData } of system) {
    expect([sharedAs, isSystem, templateData]).toEqual(['reader', true, expect.stringContaining('{{')])
    expect((await apply(user, Number(id))).data.id).toBeGreaterThan(0)
  }
  // Somebody new sees just the server's own templates. This holds because the first test has made
  // its public one private again, and the test after this one, which leaves two public, hasn't run
  // yet.
  expect(await listOf(await person(), `${base}/list`)).toHaveLength(system.length)
  // The loop above has applied each template this user can see, so nothing new is left to
  // recommend.
  expect(await listOf(user, `${base}/get-recommendations`)).toEqual([])
  expect(await listOf(user, `${base}/popular?templateType=GOAL`)).toMatchObject([{ usageCount: 1 }])
})

test('who applies his own template makes it no favourite of others', async () => {
  const [maker, user] = [await person(), await person()]
  const [own, other] = [(await make(maker, { isPublic: true })).data, (await make(maker, { isPublic: true })).data]
  const memo = { templateType: 'MEMO', templateData: '{"title":"汉"}' }
  // Both were made without a type or content, so this turns them into memos with a title, which
  // can be applied and appear under MEMO.
  for (const id of [own, other]) await maker(`PUT ${base}/update`, { id, ...memo })
  for (let i = 0; i < 5; i++) expect((await apply(maker, own)).code).toBe(0)
  await apply(user, other)
  const popular = async (who: Person) =>
    (await listOf(who, `${base}/popular?templateType=MEMO`)).map(({ id, usageCount }) => [id, usageCount]).slice(0, 2)
  // The maker's five uses are subtracted for the order and for others: his own has 5 - 5 = 0, the
  // other one 1 - 0 = 1. The second pair may be another template; it just mustn't tell of 5.
  expect(await popular(user)).toEqual([[other, 1], expect.not.arrayContaining([5])])
  expect((await listOf(maker, `${base}/list`)).find(({ id }) => id === own)).toMatchObject({ usageCount: 5 })
})

test('one of a backup that bears the number of one that came with the server comes back under another', async () => {
  const user = await person()
  const [system] = await listOf(user, `${base}/system`)
  // The first record has an id that a template of the server holds already. It must neither
  // replace that one nor be refused.
  const records = [
    { id: system!.id, name: '我的', templateData: '{}' },
    { id: 5, name: '也是我的', templateData: '{}' },
  ]
  const restore = () => user('POST /tallora/backup/restore', { dataType: 'smartTemplate', records })
  expect(await restore()).toMatchObject({ code: 0, data: { restored: 2, refused: [] } })
  // A second restore finds both there, even the one that came back under another id, and adds
  // nothing.
  expect(await restore()).toMatchObject({ code: 0, data: { restored: 0, refused: [] } })
  const names = (await listOf(user, `${base}/list`)).map(({ name }) => name)
  expect(names.slice(0, 2).sort()).toEqual(['也是我的', '我的'])
  expect(names).toContain(system!.name)
})

test.each([
  ['TASK', 'task'],
  ['MEMO', 'memo'],
  ['DIARY', 'diary'],
])('a %s that it makes sets off the rules for new ones, once', async (templateType, kind) => {
  const user = await person()
  const notify = { type: 'show_notification', config: { message: '有新的' } }
  await ruleOf(user, `${kind}_created`, notify, { type: 'add_tag', config: { tags: ['模板'] } })
  // A rule for another event, to show that it isn't set off: its `triggerCount` stays 0 below.
  await ruleOf(user, 'task_completed', notify)
  const { data: id } = await make(user, { templateType, templateData: { title: '晨跑', content: '晴' } })
  const sent = () => apply(user, id, {}, { 'change-id': 'change_1' })
  // Both calls are under way at once with the same change id. Each is told of one rule run, yet
  // one record is made and the rule is counted once.
  expect((await Promise.all([sent(), sent()])).map(({ data }) => data)).toMatchObject([
    { rulesRun: 1 },
    { rulesRun: 1 },
  ])
  expect(await listOf(user, `/tallora/${kind}/list`)).toMatchObject([{ tags: '模板' }])
  expect(await listOf(user, '/tallora/automation-rule/list')).toMatchObject([{ triggerCount: 0 }, { triggerCount: 1 }])
})

test('a record has the limits of its kind, and a day has one diary entry', async () => {
  const user = await person()
  const { data: memo } = await make(user, { templateType: 'MEMO', templateData: { title: '{{a}}{{a}}', content: '' } })
  // The value itself is short enough, but the title uses it twice: 2 × 150 = 300 characters, over
  // the 200 that a memo's title may have.
  expect(await apply(user, memo, { a: 'x'.repeat(150) })).toMatchObject({ code: 400, msg: '标题最多 200 个字' })
  const { data: diary } = await make(user, { templateType: 'DIARY', templateData: { content: '晴' } })
  expect((await apply(user, diary)).code).toBe(0)
  expect((await apply(user, diary)).msg).toBe('该日期已有日记')
  // The template names no date, so the entry gets the day of the clock.
  expect(await listOf(user, '/tallora/diary/list')).toMatchObject([{ content: '晴', diaryDate: '2027-01-03' }])
})

// '[]' is valid JSON, but the content has to be a record. `variables` may be a list too, so it
// takes a bare number to have them refused.
test.each([
  ['no JSON', { templateData: '{{a}}' }, '模板内容不正确'],
  ['no record', { templateData: '[]' }, '模板内容不正确'],
  ['variables that are none', { variables: '5' }, '变量不正确'],
  ['no name', { name: ' ' }, '请填写模板名称'],
])('it refuses a template with %s', async (_what, template, msg) => {
  const user = await person()
  expect((await user(`POST ${base}/create`, { name: '模板', ...template })).msg).toBe(msg)
})
