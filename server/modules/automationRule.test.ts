/*
 * Tests automation rules through the routes of one test server whose clock the tests set. Each
 * test takes new people, so records don't mix, but the registry of actions is shared: what is
 * added to it or deleted from it here holds for the tests that follow. `ruleOf` saves a rule and
 * hands back its id and a `run` that triggers it; the tests then look at the answer and at the
 * lists of tasks, memos and rules.
 */
import { expect, test } from 'vitest'
import { parseRuleData, type RuleAction } from '#core/automationRule'
import type { Fields } from '#core/value'
import { action, actions } from '../actions'
import { kinds } from '../kinds'
import { refuse } from '../refusal'
import { ruleOf, startServer } from '../testing'
import { tasks } from './task'

/**
 * The server reads this at each call, so assigning to it moves time on. 01:00 UTC comes back as
 * 09:00 in `lastTriggered`: records tell local time, eight hours ahead.
 */
let now = Date.parse('2027-01-01T01:00:00Z')
const { person } = await startServer({ clock: () => now })
type Person = Awaited<ReturnType<typeof person>>

const createTask = (config: Fields): RuleAction => ({ type: 'create_task', config })
const addTag = (...tags: string[]): RuleAction => ({ type: 'add_tag', config: { tags } })
/**
 * Plain objects inherit a property of this name, so looking the type up in one would find
 * something where nothing is registered.
 */
const unknown: RuleAction = { type: 'constructor', config: {} }
const missing: RuleAction = { type: 'update_goal', config: { goalId: 1, progress: 10 } }
// The app still has a name for this action, which its refusal uses; `unknown` has none and gets
// the general wording.
actions.delete(missing.type)
const failing: RuleAction = { type: 'fail', config: {} }
// Writes first and refuses afterwards: the task must be undone with the refusal, so this title may
// not turn up in a list.
action(failing.type, {}, user => {
  tasks.create(user, { title: '半途' })
  refuse('做不到')
})

const rulesOf = async (user: Person) =>
  (await user<unknown[]>('GET /tallora/automation-rule/list')).data.map(parseRuleData)
const task = async (user: Person, title: string, tags = '') =>
  (await user<number>('POST /tallora/task/create', { title, tags })).data
/**
 * The latest task comes first, so the expected lists below run against the order of making.
 */
const listOf = async (user: Person, field: string) =>
  (await user<Fields[]>('GET /tallora/task/list')).data.map(task => [task.title, task[field]])

test('a rule does what can be done of it, and counts that', async () => {
  const user = await person()
  const done = [createTask({ title: '写总结', priority: 'high' }), createTask({ title: '归档' })]
  // The two that can't be done stand in front, which shows that the rule goes on after a refusal.
  const { run } = await ruleOf(user, 'task_completed', missing, failing, ...done)
  const made = { actions: [missing, failing, ...done], triggerConfig: {}, isEnabled: true, triggerCount: 0 }
  expect(await rulesOf(user)).toMatchObject([{ ...made, lastTriggered: '' }])
  expect((await run()).code).toBe(0)
  expect(await rulesOf(user)).toMatchObject([{ ...made, triggerCount: 1, lastTriggered: '2027-01-01T09:00:00' }])
  // 'high' was stored as 1, and the task that named no priority got 2.
  expect(await listOf(user, 'priority')).toEqual([
    ['归档', 2],
    ['写总结', 1],
  ])
})

test('a rule of which nothing can be done says why, and counts nothing', async () => {
  const user = await person()
  // Each entry is the expected reason and then the actions. Of several reasons the first is told,
  // so `failing` before `missing` gives that of `failing`; a rule without actions has a wording of
  // its own.
  const refusals: [string, ...RuleAction[]][] = [
    ['暂不支持自动更新目标', missing],
    ['暂不支持自动执行这个动作', unknown],
    ['做不到', failing, missing],
    ['还没有可以加标签的事项', addTag('新')],
    ['规则里没有可以执行的动作'],
  ]
  for (const [reason, ...actions] of refusals) {
    const { run } = await ruleOf(user, 'task_completed', ...actions)
    expect((await run()).msg).toMatch(new RegExp(`^规则".+"没有执行：${reason}$`))
  }
  expect((await rulesOf(user)).filter(({ triggerCount }) => triggerCount)).toEqual([])
})

// 201 and 501 characters are one over their limits, and a title of a single space counts as
// missing.
test.each([
  ['标题最多 200 个字', createTask({ title: '长'.repeat(201) })],
  ['请填写标题', createTask({ title: ' ' })],
  ['标签最多 500 个字', addTag('长'.repeat(501))],
])('what would fail each time is refused when the rule is saved: %s', async (msg, ...actions) => {
  const user = await person()
  const body = { name: '规则', trigger: 'task_completed', actions: JSON.stringify(actions) }
  expect((await user('POST /tallora/automation-rule/create', body)).msg).toBe(msg)
})

test('a rule has at most twenty actions; sent again, it does only what was left', async () => {
  const user = await person()
  const twenty = Array.from({ length: 20 }, (_, i) => createTask({ title: `${i}` }))
  const { ruleId } = await ruleOf(user, 'task_created', ...twenty)
  const run = () => user('POST /tallora/automation-rule/trigger', { ruleId }, { 'change-id': 'change_1' })
  // Both calls carry the same change-id and run at once: both succeed, yet there are 20 tasks and
  // not 40.
  expect((await Promise.all([run(), run()])).map(({ code }) => code)).toEqual([0, 0])
  expect(await listOf(user, 'title')).toHaveLength(20)
  // The unknown type in 21st place would pass on saving, as it has no settings to check; it is the
  // number of actions that is refused.
  const body = { name: '规则', trigger: 'task_created', actions: JSON.stringify([...twenty, unknown]) }
  expect((await user('POST /tallora/automation-rule/create', body)).msg).toBe('动作最多 20 项')
})

test('a rule runs for its owner alone, and while it is enabled', async () => {
  const [user, other] = [await person(), await person()]
  const { ruleId, run } = await ruleOf(user, 'task_created', createTask({ title: '归档' }))
  // A rule is looked up among the caller's own records, so someone else's reads like one that was
  // deleted.
  expect((await other('POST /tallora/automation-rule/trigger', { ruleId })).msg).toBe('自动化规则已删除')
  await user(`PUT /tallora/automation-rule/enable?id=${ruleId}&enabled=false`)
  expect((await run()).msg).toBe('规则已停用')
  await user(`PUT /tallora/automation-rule/enable?id=${ruleId}&enabled=true`)
  expect((await run()).code).toBe(0)
})

test('a new memo gets the tags of its rule, another thing none', async () => {
  const user = await person()
  const { data: recordId } = await user<number>('POST /tallora/memo/create', { title: '灵感', tags: '家' })
  const { ruleId } = await ruleOf(user, 'memo_created', addTag('新', '家'))
  expect((await user('POST /tallora/automation-rule/trigger', { ruleId, recordId })).code).toBe(0)
  // The tag that the memo already had is not doubled; the new one goes behind it.
  expect((await user('GET /tallora/memo/list')).data).toMatchObject([{ tags: '家,新' }])
  const { run } = await ruleOf(user, 'goal_achieved', addTag('新'))
  expect((await run()).msg).toContain('它不能加标签')
})

test('a tag goes to what the user did, not to what another rule made of it', async () => {
  const user = await person()
  const [milk, letter] = [await task(user, '牛奶', '家'), await task(user, '写信')]
  // The first rule makes a task that is newer than the letter. The second must pass that one over
  // and tag the letter, the last that the user made himself.
  for (const action of [createTask({ title: '复盘' }), addTag('新')])
    await (await ruleOf(user, 'task_created', action)).run()
  await user(`PUT /tallora/task/status?id=${letter}&status=2`)
  // Sets the batch below a minute apart from the completion of the letter. The rule then tags both
  // tasks of the batch, while the letter keeps only the tag it had.
  now += 60_000
  await user('PUT /tallora/task/batch-complete', [milk, await task(user, '面包')])
  await (await ruleOf(user, 'task_completed', addTag('完成', '家'))).run()
  expect(await listOf(user, 'tags')).toEqual([
    ['面包', '完成,家'],
    ['复盘', ''],
    ['写信', '新'],
    ['牛奶', '家,完成'],
  ])
})

/** Makes a memo by a template, which sets off its rules on the server. */
async function memoBy(user: Person) {
  const template = { name: '灵感', templateType: 'MEMO', templateData: '{"title":"灵感"}' }
  const { data: id } = await user('POST /tallora/smart-template/create', template)
  const url = `/tallora/smart-template/apply-template?templateId=${id}`
  // Each call sends the same change-id, so a second one counts as the first sent again.
  return () => user(`POST ${url}`, {}, { 'change-id': 'change_1' })
}

test('where the server is busy the whole call comes again, and passes over no rule', async () => {
  const user = await person()
  let isBusy = true
  // Once the server is free this returns false, which passes for done with nothing to follow.
  // Until then the 429 becomes the answer to the whole call instead of one rule's reason.
  action('busy', {}, () => isBusy && refuse('请稍后再试', 429))
  await ruleOf(user, 'memo_created', { type: 'busy', config: {} })
  await ruleOf(user, 'memo_created', createTask({ title: '归档' }))
  const apply = await memoBy(user)
  expect(await apply()).toMatchObject({ code: 429 })
  isBusy = false
  expect(await apply()).toMatchObject({ code: 0, data: { rulesRun: 2 } })
  // One task and one memo after two calls: the repeat did again nothing that the first had
  // finished.
  expect(await listOf(user, 'title')).toEqual([['归档', '归档']])
  expect((await user('GET /tallora/memo/list')).data).toHaveLength(1)
})

test('a rule is read when its turn has come', async () => {
  const user = await person()
  const ruleIds: number[] = []
  // The array of results is turned into undefined, because an array returned by an action is taken
  // as further steps to do.
  action('end_others', {}, owner => ruleIds.map(id => kinds.get('automationRule')!.remove(owner, id)) && undefined)
  ruleIds.push((await ruleOf(user, 'memo_created', createTask({ title: '迟了' }))).ruleId)
  await ruleOf(user, 'memo_created', { type: 'end_others', config: {} })
  const { data } = await (await memoBy(user))()
  // The rule made second had its turn first and removed the other, which was then no longer found:
  // one rule ran and no task was made.
  expect([data, await listOf(user, 'title')]).toMatchObject([{ rulesRun: 1 }, []])
})
