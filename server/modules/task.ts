import { isTempId } from '#core/change'
import { repeatedReminders, taskReminders } from '#core/reminder'
import { followTick, seriesFields } from '#core/repeat'
import { firstScreen, mergeDescriptions, noteOf, taskRepeat, taskStatus, taskTexts } from '#core/task'
import { type Fields, fieldsOf, type Id, parseList } from '#core/value'
import { action, type Trigger } from '../actions'
import { type Sql, sql } from '../database'
import { dateTime, day, flag, id, limited, list, oneOf, record, text, whole, within, words } from '../fields'
import { markedWith, memberOf } from '../groups'
import { kinds } from '../kinds'
import { isUnread, type Written } from '../newer'
import type { Owner } from '../owner'
import { records } from '../records'
import { refuse } from '../refusal'
import { heardAt, mostNotices, reminds } from '../reminders'
import { routes } from '../routes'

const { title, description, tags } = taskTexts

const status = oneOf(0, 1, 2, 3).named('状态')

/** What a template says about the tasks that are made from it, too. */
export const plan = {
  title: limited(title).required,
  description: limited(description).merging(mergeDescriptions, noteOf),
  priority: within(1, 4).named('优先级'),
  tags: limited(tags, words),
  repeatType: oneOf(0, 1, 2, 3).named('重复方式'),
  repeatInterval: whole.or(1).named('重复间隔'),
  repeatDays: words(20).named('重复日'),
  repeatNthDay: whole.or(null).named('重复日'),
  subtasks: list(
    record({ title: text(200).named('子任务标题'), completed: flag, reminderTime: dateTime.named('提醒时间') }),
    100,
  ).named('子任务').byHand,
}

export const tasks = records(
  'task',
  {
    ...plan,
    status,
    dueDate: dateTime.named('截止日期'),
    reminderTime: dateTime.named('提醒时间'),
    endDate: day.named('结束日期'),
    parentId: id.tiedTo('task'),
    familyId: id.or(null).tiedTo('group'),
    teamId: id.or(null).tiedTo('group'),
    /** Who of the group is to do it: his membership. */
    assigneeId: id.or(null).tiedTo('member'),
    repeatEndDate: dateTime.named('重复结束日期'),
    sortOrder: whole,
    /** When somebody last set a reminder, its own or a subtask's, and when that was heard here. */
    reminderSetAt: dateTime,
    reminderHeardAt: dateTime,
    /** When it was done; statistics by day and hour live on it. */
    completeTime: dateTime,
    /** The task that carries on this one's rule. A device that ticks tells here under which id it shows that one. */
    next: text(100).tiedTo('task'),
    /** How the server made it, to tell whether anyone has changed it since. */
    madeAs: text(8),
    /** Made by an automation rule: it is never what sets a rule off. */
    isAutomatic: flag,
  },
  {
    filters: ['status'],
    search: { title: ['title'] },
    offline: true,
    index: ['familyId', 'teamId'],
    shared: {
      with: markedWith('familyId', 'teamId'),
      maker: [
        ...(Object.keys(plan) as (keyof typeof plan)[]),
        'dueDate',
        'endDate',
        'reminderTime',
        'repeatEndDate',
        'parentId',
        'sortOrder',
        'next',
        'familyId',
        'teamId',
      ],
      members: ['status', 'assigneeId'],
      tells(reader, task) {
        const { id = null, nickname = null, avatar = null } = assigneeOf(reader, task) ?? {}
        return { assigneeId: id, assigneeName: nickname, assigneeAvatar: avatar }
      },
    },
    counts: {
      created: {},
      completed: { status: taskStatus.done },
      pending: sql`status <> ${taskStatus.done}`,
      task: {},
      repeat: sql`repeatType <> ${taskRepeat.none}`,
    },
    derive: (user, now, before) => ({
      ...(before ? follow(user, { ...now }, before) : { next: '' }),
      ...(remindersOf(now) !== remindersOf(before) && { reminderSetAt: user.now, reminderHeardAt: heardAt(user) }),
      ...(now.assigneeId && { assigneeId: assigneeOf(user, now)?.id ?? null }),
      ...(now.status !== before?.status && { completeTime: now.status === taskStatus.done ? user.now : null }),
    }),
  },
)

/** Nobody, once he has left the group. */
const assigneeOf = (user: Owner, task: Record<'assigneeId' | 'familyId' | 'teamId', number | null>) =>
  memberOf(user, task.assigneeId, task.familyId, task.teamId)

const remindersOf = (task?: { reminderTime: unknown; subtasks: readonly ({ reminderTime: unknown } | null)[] }) =>
  JSON.stringify(task && [task.reminderTime, ...task.subtasks.map(part => part?.reminderTime)])

reminds('TASK', (user, { after, until }) => {
  const open = sql`status NOT IN ${[taskStatus.done, taskStatus.cancelled]}`
  const repeating = sql`${open} AND repeatType > 0 AND (reminderTime < ${after} OR subtasks LIKE '%"reminderTime":"%')`
  const isDue = (moment: Sql) => sql`${moment} BETWEEN ${after} AND ${until}`
  const part = sql`SELECT 1 FROM json_each(subtasks) WHERE ${isDue(sql`json_extract(value, '$.reminderTime')`)}`
  const isNow = sql`${open} AND (${isDue(sql`reminderTime`)} OR reminderHeardAt >= ${after} OR EXISTS (${part}))`
  const newest = { order: sql`reminderTime DESC`, limit: mostNotices }
  return [
    ...tasks.find(user, isNow, newest).flatMap(taskReminders),
    ...tasks.find(user, repeating, newest).flatMap(task => repeatedReminders(task, { after, until })),
  ]
})

function follow(user: Owner, now: Fields, before: object): Fields {
  return followTick(now, { ...before }, user.today, {
    find: id => ({ ...tasks.first(user, sql`id = ${Number(id)}`) }),
    make(task) {
      const tempId = isTempId(now.next) ? now.next : ''
      // a device may have it already, and the server has lost it
      return String((tempId && tasks.madeAs(user, tempId)) || tasks.create(user, { ...task, tempId }))
    },
    drop: task => tasks.removeForGood(user, Number(task.id)),
  })
}
type Sent = Parameters<typeof tasks.device.update>[2]

const isMissed = (user: Owner, last?: Written[string]) => last !== undefined && isUnread(user, 'status', last)
/**
 * Somebody changes a task that was ticked on another device meanwhile: the series goes on as he wants it. Answers what
 * is left to be said of this one, which carries no rule any more.
 */
function tellNext(user: Owner, name: Id, values: Sent): Sent {
  const task = tasks.first(user, sql`id = ${tasks.idOf(user, name)}`)
  const next = Number(task?.next)
  // it was made later; a device may write anything there, and two that name each other would never end
  if (
    !task ||
    !(next > task.id) ||
    task.status !== taskStatus.done ||
    !isMissed(user, tasks.written(user, task.id).status)
  )
    return values
  const isSaid = ([name]: [string, unknown]) => seriesFields.includes(name)
  const said = Object.fromEntries(Object.entries(values).filter(isSaid))
  if (Object.keys(said).length && tasks.first(user, sql`id = ${next}`))
    written(user, next, { ...said, before: values.before ?? {} })
  return Object.fromEntries(Object.entries(values).filter(([name]) => !name.startsWith('repeat')))
}

/** What a device is answered that changed a task: the id of the one that follows, where there is one of the user's. */
function written(user: Owner, name: Id, sent: Sent): number | boolean {
  const values = tellNext(user, name, sent)
  if (!tasks.device.update(user, name, values)) return false
  const next = values.status === taskStatus.done && tasks.first(user, sql`id = ${tasks.idOf(user, name)}`)?.next
  return next ? (tasks.first(user, sql`id = ${Number(next)}`)?.id ?? true) : true
}

/** Changes those of the tasks that are still there, the newest first. */
const stepsOver = (user: Owner, ids: number[], change: (task: ReturnType<typeof tasks.get>) => unknown) =>
  ids
    .sort((a, b) => b - a)
    .map(id => () => {
      const task = tasks.first(user, sql`id = ${id}`)
      if (task) change(task)
    })

action(
  'create_task',
  { title: plan.title, description: plan.description, priority: oneOf('medium', 'high', 'low').named('优先级') },
  (user, { priority, ...task }) =>
    tasks.create(user, { ...task, priority: { high: 1, medium: 2, low: 3 }[priority], isAutomatic: true }),
)

/** What set a rule off. Where nobody told: the tasks last completed, perhaps several at once, or the one last made. */
function tasksBehind({ db, id: user }: Owner, { type, taskId }: Trigger) {
  const newest = sql`id = (SELECT max(id) FROM task WHERE owner = ${user} AND isAutomatic IS NOT TRUE)`
  const done = sql`completeTime = (SELECT max(completeTime) FROM task WHERE owner = ${user})`
  const which = taskId ? sql`id = ${taskId}` : type === 'task_completed' ? done : newest
  return db.all<{ id: number }>(sql`SELECT id FROM task WHERE owner = ${user} AND ${which}`).map(({ id }) => id)
}

/** A new memo or diary entry gets the tags itself. */
function tagOther(user: Owner, { type, recordId }: Trigger, tags: string) {
  const kind = kinds.get(type.split('_')[0] ?? '')
  const field = kind?.fields.tags
  if (!kind || !field || !recordId) return refuse('它不能加标签')
  const all = new Set([...parseList(fieldsOf(kind.get(user, recordId)).tags), ...parseList(tags)])
  return kind.update(user, recordId, { tags: field.read([...all], user.zone) })
}

action('add_tag', { tags: plan.tags.required }, (user, { tags }, trigger) => {
  if (!trigger.type.startsWith('task_')) return tagOther(user, trigger, tags)
  const found = tasksBehind(user, trigger)
  if (!found.length) refuse('还没有可以加标签的事项')
  return stepsOver(user, found, task => {
    const all = new Set([...parseList(task.tags), ...parseList(tags)])
    tasks.update(user, task.id, { tags: plan.tags.read([...all], user.zone) })
  })
})

export default routes('/tallora/task', tasks.crud, {
  /** What a device shows first that holds no list yet: the same as the app finds in its copy (`firstDue`). */
  'GET /first': {
    run: ({ user }) =>
      tasks.find(user, sql`status <> ${taskStatus.done} AND dueDate > ''`, {
        order: sql`dueDate, id DESC`,
        limit: firstScreen,
      }),
  },
  'PUT /status': {
    query: { id, status, next: text(100) },
    run: ({ user, query: { id, status, next } }) => written(user, id, { status, ...(next && { next }) }),
  },
  'PUT /update': { body: tasks.sent, run: ({ user, body }) => written(user, body.id ?? 0, body) },
  'PUT /batch-complete': {
    body: list(id, 5000),
    prepare: async ({ user, body, steps }) => {
      await steps(stepsOver(user, body, ({ id }) => tasks.update(user, id, { status: taskStatus.done })))
      return () => true
    },
  },
})
