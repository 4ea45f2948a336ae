import { isTempId } from '#core/change'
import { addDays, weekdayOf } from '#core/date'
import { keptReminder, leadOf } from '#core/lead'
import { assignedNotice, repeatedReminders, taskReminders } from '#core/reminder'
import { followTick, seriesFields } from '#core/repeat'
import { firstScreen, taskFields, taskPlan, taskRepeat, taskStatus } from '#core/task'
import { type Fields, fieldsOf, type Id, parseList } from '#core/value'
import { action, type Trigger } from '../actions'
import { type Sql, sql } from '../database'
import { dateTime, flag, id, list, oneOf, text } from '../fields'
import { markedWith, memberOf, members } from '../groups'
import { kinds } from '../kinds'
import { person } from '../member/users'
import { isUnread, type Signature } from '../newer'
import { houseOf, type Owner } from '../owner'
import { records } from '../records'
import { refuse } from '../refusal'
import { heardAt, mostNotices, reminds } from '../reminders'
import { asGuest } from '../room'
import { routes } from '../routes'
import { giveOwnIds } from '../table'
import { notice } from './notification'
import { courses } from './schedule'

const { status } = taskFields

export const tasks = records(
  'task',
  {
    ...taskFields,
    /** When somebody last set a reminder, its own or a subtask's, and when that was heard here. */
    reminderSetAt: dateTime,
    reminderHeardAt: dateTime,
    /** When it was done; statistics by day and hour live on it. */
    completeTime: dateTime,
    /** Somebody else ticked it: that says nothing of how busy its maker is. */
    isDoneByOther: flag,
    /** The task that carries on this one's rule. A device that ticks tells here under which id it shows that one. */
    next: text(100).chosen.tiedTo('task'),
    /** How the server made it, to tell whether anyone has changed it since. */
    madeAs: text(8).chosen,
    /** Made by an automation rule: it is never what sets a rule off. */
    isAutomatic: flag,
  },
  {
    filters: ['status'],
    search: { title: ['title'] },
    offline: true,
    index: ['familyId', 'teamId', 'assigneeId'],
    shared: {
      with: markedWith('familyId', 'teamId'),
      maker: [
        ...(Object.keys(taskPlan) as (keyof typeof taskPlan)[]),
        'dueDate',
        'endDate',
        'reminderTime',
        'reminderLead',
        'repeatEndDate',
        'parentId',
        'sortOrder',
        'next',
        'familyId',
        'teamId',
      ],
      members: ['status', 'assigneeId'],
      ticks: ['subtasks'],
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
    steps: [
      db => {
        const due = sql`CASE substr(dueDate, 12, 5) WHEN '00:00' THEN substr(dueDate, 1, 10) || 'T09:00:00' ELSE dueDate END`
        db.run(sql`UPDATE task SET reminderLead = round((julianday(${due}) - julianday(reminderTime)) * 1440)
          WHERE dueDate > '' AND reminderTime > ''`)
      },
      giveOwnIds('task', 'subtasks'),
    ],
    derive(user, told, before) {
      const reminder = keptReminder(told, before)
      const now = { ...told, ...reminder }
      return {
        ...reminder,
        ...(before ? goOnWithSeries(user, { ...now }, before) : { next: '' }),
        ...(remindersOf(now) !== remindersOf(before) && { reminderSetAt: user.now, reminderHeardAt: heardAt(user) }),
        ...(now.assigneeId && { assigneeId: assigneeOf(user, now)?.id ?? null }),
        ...(now.status !== before?.status && {
          completeTime: now.status === taskStatus.done ? user.now : null,
          isDoneByOther: now.status === taskStatus.done && user.guest !== undefined,
        }),
      }
    },
  },
)

/** What reports and insights say that somebody did. */
export const isDoneByHimself = sql`status = ${taskStatus.done} AND isDoneByOther IS NOT TRUE`

/** Nobody, once he has left the group. */
const assigneeOf = (user: Owner, task: Record<'assigneeId' | 'familyId' | 'teamId', number | null>) =>
  memberOf(user, task.assigneeId, task.familyId, task.teamId)

const remindersOf = (task?: { reminderTime: unknown; subtasks: readonly ({ reminderTime: unknown } | null)[] }) =>
  JSON.stringify(task && [task.reminderTime, ...task.subtasks.map(part => part?.reminderTime)])

/** Which tasks of others somebody is responsible for. What he no longer sees may be among them. */
function givenTo(user: Owner, which: Sql) {
  const own = members.find(houseOf(user), { userId: user.id })
  const all = own.length ? members.find(houseOf(user), { groupId: own.map(({ groupId }) => groupId) }) : []
  const others = all.map(({ userId }) => userId).filter(id => id !== user.id)
  const found = sql`SELECT id FROM task
    WHERE owner IN ${others} AND assigneeId IN ${own.map(({ id }) => id)} AND ${which}`
  return others.length ? user.db.all<{ id: number }>(found).map(({ id }) => id) : []
}

/** His own, and those of others that he is responsible for. */
reminds('TASK', (user, { after, until }) => {
  const open = sql`status NOT IN ${[taskStatus.done, taskStatus.cancelled]}`
  const repeating = sql`${open} AND repeatType > 0 AND (reminderTime < ${after} OR subtasks LIKE '%"reminderTime":"%')`
  const isDue = (moment: Sql) => sql`${moment} BETWEEN ${after} AND ${until}`
  const part = sql`SELECT 1 FROM json_each(subtasks) WHERE ${isDue(sql`json_extract(value, '$.reminderTime')`)}`
  const isNow = sql`${open} AND (${isDue(sql`reminderTime`)} OR reminderHeardAt >= ${after} OR EXISTS (${part}))`
  const newest = { order: sql`reminderTime DESC`, limit: mostNotices }
  const ids = givenTo(user, open)
  const found = (which: Sql) => [
    ...tasks.find(user, which, newest),
    ...(ids.length ? tasks.find({ reader: user }, which, { ...newest, ids }) : []),
  ]
  return [
    ...found(isNow).flatMap(taskReminders),
    ...found(repeating).flatMap(task => repeatedReminders(task, { after, until })),
  ]
})

/** As so many bytes a notice from others counts: some two hundred a day, or they would push all others out of his list. */
const noticeCounts = 25 * 1024

/** Whoever becomes responsible for a task by somebody else's doing is told. */
function tellingAssignee<T extends number | boolean>(user: Owner, name: Id, write: () => T): T {
  const find = (name: Id) => tasks.first({ reader: user }, sql`id = ${tasks.idOf(user, name)}`)
  const before = find(name)?.assigneeId
  const result = write()
  const task = find(name || Number(result))
  const member = task?.assigneeId !== before && members.first(houseOf(user), sql`id = ${task?.assigneeId}`)
  if (!task || !member || member.userId === user.id) return result
  const told = assignedNotice(task, person(user, user.id).nickname)
  asGuest(
    { ...user, id: member.userId, guest: user.id },
    () => notice(user, member.userId, { type: 'TASK', ...told, relatedId: String(task.id) }),
    noticeCounts,
  )
  return result
}

/** What a tick does to a task that repeats: the next one is made, or taken back when the tick is. */
function goOnWithSeries(user: Owner, now: Fields, before: object): Fields {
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

const isMissed = (user: Owner, last?: Signature) => last !== undefined && isUnread(user, 'status', last)
/** Nobody ticks a task more often before his other device hears of it; a backup may bring a series of thousands. */
const mostMissed = 200
/**
 * Somebody changes a task that was ticked on another device meanwhile: the series goes on as he wants it. Answers what
 * is left to be said of this one, which carries no rule any more.
 */
function tellNext(user: Owner, name: Id, values: Sent, missed: number): Sent {
  const task = tasks.first(user, sql`id = ${tasks.idOf(user, name)}`)
  const next = Number(task?.next)
  // it was made later; a device may write anything there, and two that name each other would never end
  if (
    !task ||
    !(next > task.id) ||
    missed === mostMissed ||
    task.status !== taskStatus.done ||
    !isMissed(user, tasks.signaturesOf(user, task.id).status)
  )
    return values
  const isSaid = ([name]: [string, unknown]) => seriesFields.includes(name)
  const said = Object.fromEntries(Object.entries(values).filter(isSaid))
  if (Object.keys(said).length && tasks.first(user, sql`id = ${next}`))
    changeTask(user, next, { ...said, before: values.before ?? {} }, missed + 1)
  return Object.fromEntries(Object.entries(values).filter(([name]) => !name.startsWith('repeat')))
}

/**
 * Devices tell when a task reminds. What somebody changed by that is how long before: another device may have moved the day
 * meanwhile.
 */
function leadTold(user: Owner, name: Id, { reminderTime, ...sent }: Sent): Sent {
  if (reminderTime === undefined) return sent
  const { dueDate = tasks.first(user, sql`id = ${tasks.idOf(user, name)}`)?.dueDate, before = {} } = sent
  if (!dueDate) return { ...sent, reminderTime }
  const { reminderLead = leadOf({ dueDate, reminderTime }) } = sent
  const isSame = before.dueDate && before.reminderTime && reminderLead === leadOf(before)
  return isSame ? sent : { ...sent, reminderLead }
}

/** Changes a task as a device asks, and answers the id of the one that follows, where there is one of the user's. */
function changeTask(user: Owner, name: Id, sent: Sent, missed = 0): number | boolean {
  const values = tellNext(user, name, leadTold(user, name, sent), missed)
  if (!tasks.device.update(user, name, values)) return false
  const next = values.status === taskStatus.done && tasks.first(user, sql`id = ${tasks.idOf(user, name)}`)?.next
  return next ? (tasks.first(user, sql`id = ${Number(next)}`)?.id ?? true) : true
}

/** Changes those of the tasks that are still there, the newest first. Steps are made one by one: thousands hold a lot. */
function* stepsOver(user: Owner, ids: number[], change: (task: ReturnType<typeof tasks.get>) => unknown) {
  for (const id of ids.sort((a, b) => b - a))
    yield () => {
      const task = tasks.first(user, sql`id = ${id}`)
      if (task) change(task)
    }
}

action(
  'create_task',
  {
    title: taskPlan.title,
    description: taskPlan.description,
    priority: oneOf('medium', 'high', 'low').named('优先级'),
  },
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

action('add_tag', { tags: taskPlan.tags.required }, (user, { tags }, trigger) => {
  if (!trigger.type.startsWith('task_')) return tagOther(user, trigger, tags)
  const found = tasksBehind(user, trigger)
  if (!found.length) refuse('还没有可以加标签的事项')
  const steps = stepsOver(user, found, task => {
    const all = new Set([...parseList(task.tags), ...parseList(tags)])
    tasks.update(user, task.id, { tags: taskPlan.tags.read([...all], user.zone) })
  })
  return [...steps]
})

export default routes('/tallora/task', tasks.crud, {
  /**
   * What a device shows first that holds no list yet: the same as the app finds in its copy (`firstDue`), and how many
   * tasks and lessons are left for today.
   */
  'GET /first': {
    run({ user }) {
      const isDue = sql`status <> ${taskStatus.done} AND dueDate > ''`
      const isOn = sql`dueDate < ${addDays(user.today, 1)} AND coalesce(nullif(endDate, ''), dueDate) >= ${user.today}`
      return {
        list: tasks.find(user, isDue, { order: sql`dueDate, id DESC`, limit: firstScreen }),
        tasksToday: tasks.count(user, sql`${isDue} AND ${isOn}`),
        lessonsToday: courses.count(user, { weekDay: weekdayOf(user.today) }),
      }
    },
  },
  'PUT /status': {
    query: { id, status, next: text(100) },
    run: ({ user, query: { id, status, next } }) => changeTask(user, id, { status, ...(next && { next }) }),
  },
  'POST /create': {
    body: tasks.sent,
    run: ({ user, body }) => tellingAssignee(user, body.tempId ?? '', () => tasks.device.create(user, body)),
  },
  'PUT /update': {
    body: tasks.sent,
    run: ({ user, body }) => tellingAssignee(user, body.id ?? 0, () => changeTask(user, body.id ?? 0, body)),
  },
  'PUT /batch-complete': {
    body: list(id, 5000),
    prepare: async ({ user, body, steps }) => {
      await steps(stepsOver(user, body, ({ id }) => tasks.update(user, id, { status: taskStatus.done })))
      return () => true
    },
  },
})
