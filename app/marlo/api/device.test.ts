/*
 * Exercises the activity, comment and template services against a `Map` in place of the device's
 * storage and a clock that moves only when told. Calls go through `reply` or `data`, which let the
 * waiting timers run first. Storage, clock and spies are reset around each test, so no test sees
 * another's records.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Envelope, Fields } from '#core/value'
import { WorkspaceActivityApi } from './tallora/workspaceActivity'
import { WorkspaceCommentApi } from './tallora/workspaceComment'
import { WorkspaceTemplateApi } from './tallora/workspaceTemplate'

/**
 * Vitest moves `vi.mock` above the imports, so the state its factory uses has to be hoisted as
 * well.
 */
const device = vi.hoisted(() => ({ stored: new Map<string, unknown>(), full: false }))
vi.mock('@/marlo/store/storage', () => ({
  getStorageSync: (key: string) => device.stored.get(key),
  setStorageSync(key: string, value: unknown) {
    // Only writing fails on a full device; what is stored stays readable.
    if (device.full) throw new Error('full')
    device.stored.set(key, value)
  },
}))

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-03-15T12:00:00') })
  device.stored.clear()
  device.full = false
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

async function reply<T>(call: Promise<Envelope<T>>) {
  // A delayed answer waits on a timer that the fake clock never fires by itself: awaiting the call
  // first would hang.
  await vi.runAllTimersAsync()
  return call
}
const data = async <T>(call: Promise<Envelope<T>>) => (await reply(call)).data
const names = (list: Fields[], field: string) => list.map(each => each[field])

test('the activity log keeps its newest 500 entries and gives them in pages', async () => {
  const tasks = Array.from({ length: 500 }, (_, i) => ({ workspaceId: 1, userId: 2, type: 'task_create', entityId: i }))
  await reply(WorkspaceActivityApi.createActivities(tasks))
  // The 501st entry, so one has to go. Its workspace is given as '1', the others' as 1, and both
  // must count as the same.
  await reply(WorkspaceActivityApi.recordMemberActivity('1', 3, 'member_join', { userId: 9, userName: '小林' }))

  const second = await data(WorkspaceActivityApi.getActivityList({ workspaceId: '1', types: 'member_join', page: 2 }))
  expect(second).toMatchObject({ total: 500, page: 2, pageSize: 20 })
  // The member entry stands first and the batch follows in its own order, so index 20, where page
  // 2 begins, holds entityId 19.
  expect(names(second.list, 'entityId')).toEqual(Array.from({ length: 20 }, (_, i) => i + 19))

  const [newest] = await data(WorkspaceActivityApi.getRecentActivity({ limit: 1 }))
  expect(newest).toMatchObject({ entityType: 'member', entityId: 9, entityName: '小林' })
  const { list } = await data(WorkspaceActivityApi.getActivityList({ pageSize: 500 }))
  // The whole batch is written at one moment, so the time alone wouldn't give distinct ids.
  expect(new Set(names(list, 'id')).size).toBe(500)
})

test('activities are counted by day, week and month', async () => {
  for (const day of ['2026-01-31', '2026-02-20', '2026-03-14', '2026-03-15']) {
    // The last round leaves the clock on 15 March, which is the "today" of the counts below.
    vi.setSystemTime(new Date(`${day}T08:00:00`))
    // Dates in this form compare as text: '2026-02-20' sorts before '2026-03' and goes to user 2,
    // '2026-03-14' after it and goes to user 3.
    await reply(
      WorkspaceActivityApi.createActivity({ workspaceId: 1, userId: day < '2026-03' ? 2 : 3, type: 'goal_update' }),
    )
  }
  // Seen from 15 March, the week holds the 14th and 15th. The month isn't the calendar's: 20
  // February, 23 days back, still counts, 31 January, 43 days back, doesn't.
  expect(await data(WorkspaceActivityApi.getActivityStats({ workspaceId: 1 }))).toEqual({
    total: 4,
    byType: { goal_update: 4 },
    byUser: { 2: 2, 3: 2 },
    todayCount: 1,
    weekCount: 2,
    monthCount: 3,
  })
})

test('a comment counts its replies and takes them along when it goes', async () => {
  const write = async (content: string, parentId: unknown = null) =>
    Number((await data(WorkspaceCommentApi.createComment({ workspaceId: 1, itemId: 5, content, parentId })))?.id)
  const contents = async (filter = {}) => names(await data(WorkspaceCommentApi.getComments(filter)), 'content')

  const first = await write('一')
  const answer = await write('二', first)
  await write('三', answer)
  await write('四', String(first))
  // Only direct replies count: 二 and 四, the latter written with its parent's id as text, but not
  // 三, which answers 二.
  expect(await data(WorkspaceCommentApi.getCommentDetail(String(first)))).toMatchObject({ replyCount: 2 })
  expect(await contents()).toEqual(['四', '三', '二', '一'])
  // A `parentId` of null asks for top-level comments, while leaving it out, as above, gives all of
  // them.
  expect(await contents({ parentId: null })).toEqual(['一'])
  expect(await contents({ parentId: first })).toEqual(['四', '二'])

  expect(await data(WorkspaceCommentApi.likeComment(first))).toEqual({ id: first, likeCount: 1 })
  await reply(WorkspaceCommentApi.unlikeComment(first))
  // The second unlike finds the count at 0 and must not take it below.
  expect(await data(WorkspaceCommentApi.unlikeComment(first))).toEqual({ id: first, likeCount: 0 })

  await reply(WorkspaceCommentApi.deleteComment(answer))
  expect(await data(WorkspaceCommentApi.getCommentDetail(first))).toMatchObject({ replyCount: 1 })
  await reply(WorkspaceCommentApi.deleteComment(first))
  // 三 outlives both deletions: removing 二 leaves the answer to it in place, and removing 一 takes 四
  // along.
  expect(await contents()).toEqual(['三'])
  expect(await reply(WorkspaceCommentApi.updateComment({ id: first }))).toMatchObject({ code: -1, msg: '评论不存在' })
})

test('system templates can be copied, but neither changed nor deleted', async () => {
  const copy = await data(WorkspaceTemplateApi.duplicateTemplate('family'))
  const other = await data(WorkspaceTemplateApi.createCustomTemplate({ name: '室友', category: 'family' }))
  expect(copy).toMatchObject({ name: '家庭模板 (副本)', isSystem: false, maxMembers: 20 })
  // The four system templates plus the copy and the new one.
  expect(await data(WorkspaceTemplateApi.getTemplateList())).toHaveLength(6)
  expect(names(await data(WorkspaceTemplateApi.getTemplateList({ isSystem: false })), 'id')).toEqual([
    copy?.id,
    other?.id,
  ])

  expect(await reply(WorkspaceTemplateApi.updateCustomTemplate({ id: 'family' }))).toMatchObject({
    code: -1,
    msg: '系统模板不能修改',
  })
  expect(await reply(WorkspaceTemplateApi.deleteCustomTemplate('family'))).toMatchObject({
    code: -1,
    msg: '系统模板不能删除',
  })
  expect(await reply(WorkspaceTemplateApi.deleteCustomTemplate(String(copy?.id)))).toMatchObject({ code: 0 })
})

test('what the device has no room for is refused, what it can no longer read counts as a fresh start', async () => {
  // Refused writes are logged as errors, which would clutter the test's output.
  vi.spyOn(console, 'error').mockReturnValue()
  // Two ways of being unreadable: text that breaks off and doesn't parse, and text that parses but
  // holds no list.
  device.stored.set('tallora_workspace_activity', '[{"id"')
  device.stored.set('tallora_workspace_templates', 'null')
  device.full = true
  expect(await reply(WorkspaceActivityApi.createActivity({}))).toMatchObject({ code: -1, msg: '保存活动数据失败' })
  expect(await reply(WorkspaceCommentApi.createComment({}))).toMatchObject({ code: -1, msg: '保存数据失败' })
  expect(await reply(WorkspaceTemplateApi.createCustomTemplate({}))).toMatchObject({
    code: -1,
    msg: '保存工作空间模板数据失败',
  })
  // Starting afresh means no entries for the log, but the four system templates for the templates.
  expect(await data(WorkspaceActivityApi.getRecentActivity())).toEqual([])
  expect(await data(WorkspaceTemplateApi.getTemplateList())).toHaveLength(4)
})
