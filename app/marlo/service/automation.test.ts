/*
 * Tests the automation service with `request` mocked, so the envelopes given here reach it
 * directly. `serve` scripts the answer to the list of rules and, in order, those to the calls
 * after it; the tests then load rules, fire triggers or save, and look at results and recorded
 * calls. The service is one shared object that keeps its rules between calls, which is why
 * `userChanged` runs before each test to make it forget them.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Envelope } from '#core/value'
import { request } from '@/marlo/request'
import { userChanged } from '@/marlo/seams'
import { automationService as service } from './automation'

vi.mock('@/marlo/request', () => ({ request: vi.fn() }))
vi.spyOn(console, 'info').mockReturnValue()
vi.spyOn(console, 'warn').mockReturnValue()

const envelope = (code: number, data: unknown = null): Envelope => ({ code, msg: '', data })
const createTask = { id: 'action_1', type: 'create_task', config: { title: '复盘' } }
/**
 * The server keeps actions as JSON text. Rule 1 holds broken text, which is read as no actions;
 * rules 1 and 2 lack `isEnabled` and count as enabled.
 */
const rules = [
  { id: 1, trigger: 'task_created', triggerCount: 3, actions: '{' },
  { id: 2, trigger: 'task_created', actions: JSON.stringify([createTask]) },
  { id: 3, trigger: 'task_created', isEnabled: false },
]
/** What the server says to the list, and to every run of a rule in turn. */
function serve(list: Envelope | false, ...runs: (Envelope | false)[]) {
  // Calls other than the list use up `runs` one by one, and then get 9 as data. A scripted `false`
  // is passed on, since `??` replaces only null and undefined.
  const answer = async ({ url }: { url: string }) => (url.endsWith('/list') ? list : (runs.shift() ?? envelope(0, 9)))
  // Clearing the calls makes `mock.calls[0]` the first call after the latest `serve`.
  vi.mocked(request)
    .mockClear()
    .mockImplementation(answer as typeof request)
}

beforeEach(() => userChanged.run())

test('an event runs the enabled rules that wait for it, once the rules are loaded', async () => {
  serve(false)
  expect(await service.triggerTaskCreated(7)).toEqual({ success: true, triggered: 0, message: '自动化规则未初始化' })
  // Here the list comes wrapped in a page; other tests give the bare array. The first run gets no
  // answer and the second succeeds, hence 1 of 2 below.
  serve(envelope(0, { list: rules, total: 3 }), false, envelope(0))
  expect((await service.loadRules()).map(({ actions }) => actions)).toEqual([[], [createTask], []])
  expect(service.getRuleSummary()).toEqual({ total: 3, enabled: 2, disabled: 1, totalTriggers: 3 })
  // No rule waits for this event, so it must not use up a scripted run.
  expect(await service.triggerTaskCompleted(7)).toMatchObject({ triggered: 0, message: '没有匹配的自动化规则' })
  expect(await service.triggerTaskCreated(7)).toMatchObject({ triggered: 1, message: '已触发 1/2 条自动化规则' })
  await service.setRuleEnabled(1, false)
  await service.deleteRule(2)
  expect(await service.triggerTaskCreated(7)).toMatchObject({ triggered: 0, message: '没有匹配的自动化规则' })
})

test.each<[string, Envelope | false]>([
  ['no answer', false],
  ['a refused sign-in', envelope(401)],
  ['trouble', envelope(500)],
])('%s takes no rules away', async (_, reply) => {
  serve(reply)
  // A failed load gives an empty list but does not count as loaded. Once rules are there, the same
  // failure leaves them in place, and the two enabled ones still run.
  expect([await service.loadRules(), service.rulesLoaded]).toEqual([[], false])
  serve(envelope(0, rules))
  await service.loadRules()
  serve(reply)
  expect(await service.loadRules()).toHaveLength(3)
  expect(await service.triggerTaskCreated(7)).toMatchObject({ triggered: 2 })
})

test('what is done before the rules are there waits for them; the rules of whoever left are not taken', async () => {
  serve(envelope(0, rules))
  // Nothing is awaited in between, so both triggers are made before the list has arrived. They
  // must wait for it and not report that the rules are not ready.
  const early = [service.triggerTaskCreated(7), service.loadRules(), service.triggerTaskCreated(8)]
  expect(await Promise.all(early)).toMatchObject([{ triggered: 2 }, rules.map(({ id }) => ({ id })), { triggered: 2 }])
  const late = service.loadRules()
  // The user changes while the list is under way, so its answer belongs to someone else's session
  // and is thrown away.
  userChanged.run()
  expect([await late, service.rulesLoaded]).toEqual([[], false])
})

test('a server without rules is asked once, until somebody else signs in', async () => {
  // A 404 is remembered as a server without this feature: the second load and the trigger send
  // nothing. A change of user clears that.
  serve(envelope(404))
  for (let i = 0; i < 2; i++) expect(await service.loadRules()).toEqual([])
  expect(await service.triggerTaskCreated(7)).toMatchObject({ triggered: 0, message: '自动化规则功能未启用' })
  expect(request).toHaveBeenCalledTimes(1)
  userChanged.run()
  serve(envelope(0, rules))
  expect(await service.loadRules()).toHaveLength(3)
})

test('a saved rule is among the loaded ones; a refused one says why', async () => {
  serve(envelope(0, rules))
  const rule = { ...service.createEmptyRule(), name: '复盘', trigger: 'task_completed', actions: [createTask] }
  expect(await service.saveRule(rule)).toEqual({ success: true, data: 9 })
  // Nothing was loaded before the save, so these three come from reading the list after it.
  expect(service.getRules()).toHaveLength(3)
  expect(vi.mocked(request).mock.calls[0]?.[0]).toMatchObject({
    method: 'POST',
    data: {
      name: '复盘',
      triggerConfig: '{}',
      conditions: '{}',
      actions: JSON.stringify([createTask]),
      isEnabled: true,
    },
  })
  await service.saveRule({ id: 5, name: '新名' })
  // The last call is that reading of the list; the save is the one before.
  expect(vi.mocked(request).mock.calls.at(-2)?.[0]).toMatchObject({ data: { id: 5, name: '新名' } })
  // A partial update sends only the fields it was given. Actions filled in as empty could wipe
  // those the server holds.
  expect(vi.mocked(request).mock.calls.at(-2)?.[0].data).not.toHaveProperty('actions')
  // The first save is refused with a message, which is passed on; the second gets no answer and
  // falls back to a general text.
  serve(false, { ...envelope(400), msg: '规则名称最多 50 个字' }, false)
  expect(await service.saveRule({ ...rule, id: 5 })).toEqual({ success: false, error: '规则名称最多 50 个字' })
  expect(vi.mocked(request).mock.calls[0]?.[0]).toMatchObject({ method: 'PUT', data: { id: 5 } })
  expect(await service.saveRule(rule)).toEqual({ success: false, error: '保存失败' })
})

test('a form is told everything that is missing', () => {
  service.init()
  const rule = service.createEmptyRule()
  expect(service.validateRule(rule).errors).toEqual(['规则名称不能为空', '请选择触发器', '请至少添加一个动作'])
  // A progress of 0 counts as missing, as does an empty list of tags below. An action of an
  // unknown type raises no error, and the numbers in the messages start at 1.
  const update = { type: 'update_goal', config: { goalId: 4, progress: 0 } }
  const actions = [createTask, update, { type: 'add_tag', config: { tags: [] } }, { type: 'own', config: {} }]
  expect(service.validateRule({ ...rule, name: 'a', trigger: 'task_created', actions })).toEqual({
    isValid: false,
    errors: ['动作 2 缺少必填项: 进度增量', '动作 3 缺少必填项: 标签列表'],
  })
  const addTag = { type: 'add_tag', config: { tags: ['重要'] } }
  // The same tag action is accepted for a task or a diary, but not for a countdown or a schedule.
  const isTaken = (trigger: string) => service.validateRule({ ...rule, name: 'a', trigger, actions: [addTag] }).isValid
  expect(['task_completed', 'diary_created', 'countdown_reached', 'schedule_start'].map(isTaken)).toEqual([
    true,
    true,
    false,
    false,
  ])
})

test('an anniversary runs a rule once a day, under an id that all devices share; without an answer again', async () => {
  const rule = { id: 9, trigger: 'countdown_reached', actions: JSON.stringify([createTask]) }
  serve(envelope(0, [rule]), false, envelope(0))
  await service.loadRules()
  const outcomes = []
  // One after another, as each outcome depends on the one before: 5 gets no answer, 5 again
  // succeeds, the third 5 is already done today and sends nothing, and 6 is a day of its own.
  for (const countdown of [5, 5, 5, 6]) outcomes.push((await service.triggerCountdownReached(countdown)).triggered)
  expect(outcomes).toEqual([0, 1, 0, 1])
  const ids = vi
    .mocked(request)
    .mock.calls.slice(1)
    .map(([{ options }]) => options?.changeId)
  expect(ids).toHaveLength(3)
  // The retry repeats the first id, so a run that was taken without an answer can be recognised.
  // The id is built from trigger, countdown, date and rule, with nothing random or tied to a
  // device.
  expect(ids).toEqual([ids[0], ids[0], expect.stringMatching(/^countdown_reached 6 \d{4}-\d\d-\d\d 9$/)])
})
