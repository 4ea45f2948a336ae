// No page uses these calls yet.
import type { Envelope, Fields, Id } from '#core/value'
import { sameId } from '#core/value'
import { answer, deviceList, newestFirst, timeId, timeOf } from '../device'

/**
 * These values are stored in an entry's `type` and compared exactly by `find`, so changing one
 * cuts off the entries already logged under it.
 */
export const WorkspaceActivityType = {
  TASK_CREATE: 'task_create',
  TASK_UPDATE: 'task_update',
  TASK_COMPLETE: 'task_complete',
  TASK_DELETE: 'task_delete',
  TASK_ASSIGN: 'task_assign',
  GOAL_CREATE: 'goal_create',
  GOAL_UPDATE: 'goal_update',
  GOAL_COMPLETE: 'goal_complete',
  GOAL_DELETE: 'goal_delete',
  SCHEDULE_CREATE: 'schedule_create',
  SCHEDULE_UPDATE: 'schedule_update',
  SCHEDULE_DELETE: 'schedule_delete',
  MEMBER_JOIN: 'member_join',
  MEMBER_LEAVE: 'member_leave',
  COMMENT_ADD: 'comment_add',
  WORKSPACE_CREATE: 'workspace_create',
  WORKSPACE_UPDATE: 'workspace_update',
  WORKSPACE_DELETE: 'workspace_delete',
} as const

/**
 * A field left out, or empty, doesn't narrow the search. `types` counts only when it is an array.
 * `find` reads neither `page`, `pageSize` nor `limit`; its callers cut the result themselves.
 */
interface ActivityFilter {
  workspaceId?: Id | null | undefined
  userId?: Id | null | undefined
  type?: string | undefined
  types?: unknown
  startTime?: string | number | Date | undefined
  endTime?: string | number | Date | undefined
  page?: number
  pageSize?: number
  limit?: number
}

/**
 * 24 × 60 × 60 × 1000 milliseconds.
 */
const DAY = 86_400_000
/** So many entries the log keeps. */
const LIMIT = 500

/** The newest entry stands first. */
const log = deviceList('tallora_workspace_activity', '保存活动数据失败')

/**
 * An entry must pass every condition that is set. An empty `types` array is set too and lets
 * nothing through. Both time bounds are inclusive. `filter` makes a new array, so the sort leaves
 * the array that was read as it is.
 */
function find({ workspaceId, userId, type, types, startTime, endTime }: ActivityFilter) {
  return log
    .read()
    .filter(
      entry =>
        (!workspaceId || sameId(entry.workspaceId, workspaceId)) &&
        (!userId || sameId(entry.userId, userId)) &&
        (!type || entry.type === type) &&
        (!Array.isArray(types) || types.includes(entry.type)) &&
        (!startTime || timeOf(entry.timestamp) >= timeOf(startTime)) &&
        (!endTime || timeOf(entry.timestamp) <= timeOf(endTime)),
    )
    .sort(newestFirst('timestamp'))
}

/**
 * The whole batch shares one timestamp, and `id` and `timestamp` come after the spread, so a
 * caller can't set them. New entries go in front and the cut takes the end: 3 new ones before 499
 * make 502, and the last 2 fall out. The reply is built from the new entries, before the cut.
 */
function add<T>(activities: readonly Fields[], reply: (entries: Fields[]) => T): Promise<Envelope<T | null>> {
  const timestamp = new Date().toISOString()
  const entries = activities.map(activity => ({ ...activity, id: timeId(), timestamp }))
  return log.keep([...entries, ...log.read()].slice(0, LIMIT), reply(entries), 100)
}

const createActivity = (activity: Fields) => add([activity], ([entry]) => entry)

/**
 * Called in two steps: the first fixes the entity type, the second takes the event. A `title` goes
 * before a `name`, and the whole record is kept as `metadata`.
 */
const recordOf = (entityType: string) => (workspaceId: Id, userId: Id, type: string, record: Fields) =>
  createActivity({
    workspaceId,
    userId,
    type,
    entityType,
    entityId: record.id,
    entityName: record.title || record.name,
    metadata: record,
  })

/**
 * Counts in a Map, since on a plain object a value such as `constructor` would find something
 * inherited instead of starting at 0. Entries without the field are counted under the key
 * `undefined`.
 */
function countBy(entries: Fields[], field: string): Record<string, number> {
  const counts = new Map<string, number>()
  for (const entry of entries) counts.set(String(entry[field]), (counts.get(String(entry[field])) ?? 0) + 1)
  return Object.fromEntries(counts)
}

/** What happened in the workspaces, as this device saw it. */
export const WorkspaceActivityApi = {
  // Pages start at 1: page 2 of 20 takes the entries at 20 to 39. `total` is counted before the
  // cut, so a page past the end has an empty list but the full total.
  getActivityList(filter: ActivityFilter = {}) {
    const { page = 1, pageSize = 20 } = filter
    const entries = find(filter)
    const list = entries.slice((page - 1) * pageSize, page * pageSize)
    return answer({ list, total: entries.length, page, pageSize }, 100)
  },
  getRecentActivity: ({ workspaceId, limit = 10 }: ActivityFilter = {}) =>
    answer(find({ workspaceId }).slice(0, limit), 100),
  createActivity,
  createActivities: (activities: readonly Fields[]) => add(activities, entries => entries),
  // An id that isn't there removes nothing, and the list is written all the same, without a
  // refusal.
  deleteActivity: (id: Id) =>
    log.keep(
      log.read().filter(entry => !sameId(entry.id, id)),
      null,
    ),
  clearWorkspaceActivities: (workspaceId: Id) =>
    log.keep(
      log.read().filter(entry => !sameId(entry.workspaceId, workspaceId)),
      null,
    ),
  // Ignores a given `type` or `userId`. The three counts start from local midnight today, and from
  // 7 and 30 days before it, so each contains the one before. They count only what `startTime` and
  // `endTime` let through.
  getActivityStats({ workspaceId, startTime, endTime }: ActivityFilter = {}) {
    const entries = find({ workspaceId, startTime, endTime })
    const midnight = new Date().setHours(0, 0, 0, 0)
    const since = (time: number) => entries.filter(entry => timeOf(entry.timestamp) >= time).length
    return answer(
      {
        total: entries.length,
        byType: countBy(entries, 'type'),
        byUser: countBy(entries, 'userId'),
        todayCount: since(midnight),
        weekCount: since(midnight - 7 * DAY),
        monthCount: since(midnight - 30 * DAY),
      },
      100,
    )
  },
  getActivityTypes: () => WorkspaceActivityType,
  recordTaskActivity: recordOf('task'),
  recordGoalActivity: recordOf('goal'),
  recordScheduleActivity: recordOf('schedule'),
  // Stands apart from `recordOf` because a member's `userId` and `userName` go before its `id` and
  // `name`.
  recordMemberActivity: (workspaceId: Id, userId: Id, type: string, member: Fields) =>
    createActivity({
      workspaceId,
      userId,
      type,
      entityType: 'member',
      entityId: member.userId || member.id,
      entityName: member.userName || member.name,
      metadata: member,
    }),
  // The type is fixed here, and the entity is what was commented on, so its kind, id and name come
  // from the caller.
  recordCommentActivity: (
    workspaceId: Id,
    userId: Id,
    entityType: string,
    entityId: Id,
    entityName: string,
    metadata?: unknown,
  ) =>
    createActivity({
      workspaceId,
      userId,
      type: WorkspaceActivityType.COMMENT_ADD,
      entityType,
      entityId,
      entityName,
      metadata,
    }),
}

export default WorkspaceActivityApi
