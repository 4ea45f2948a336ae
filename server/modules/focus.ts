import { verdict } from '#core/change'
import {
  canMove,
  type FocusMove,
  focusEnd,
  focusEndsAt,
  focusGrace,
  focusLook,
  focusStatus,
  moveFocus,
  normalizeFocus,
} from '#core/focus'
import { focusFigures } from '#core/focus-figures'
import { sql } from '../database'
import { anything, dateTime, id, oneOf, text, whole, within } from '../fields'
import { summary } from '../long'
import { localTime, type Owner } from '../owner'
import { records } from '../records'
import { refuse } from '../refusal'
import { reminds } from '../reminders'
import { routes } from '../routes'

const { open, running, paused, completed, cancelled } = focusStatus

export const sessions = records(
  'focus',
  {
    /** Sessions outlive their task. */
    taskId: id.or(null).tiedTo('task', { taskTitle: 'title' }),
    taskTitle: text(200).named('事项标题'),
    mode: oneOf('pomodoro', 'shortBreak', 'longBreak', 'custom').named('模式'),
    plannedDuration: within(1, 1440).or(25).named('计划时长'),
    notes: text(500).named('备注').byHand,
    /** Only moves change what follows. */
    status: oneOf(open, running, paused, completed, cancelled).locked,
    startTime: dateTime.locked,
    endTime: dateTime.locked,
    actualDuration: whole.locked,
    breaks: anything(Infinity).or([]).locked,
    runningSince: whole.locked,
    ranBefore: whole.locked,
  },
  {
    index: ['status'],
    offline: true,
    title: session => session.taskTitle || focusLook(session.mode).name,
    steps: [
      db =>
        db.run(sql`UPDATE focus SET taskTitle = coalesce(
          (SELECT title FROM task WHERE task.id = taskId AND task.owner = focus.owner), taskTitle)`),
    ],
  },
)
type Session = ReturnType<typeof sessions.get>

const move = (user: Owner, session: Session, name: FocusMove) =>
  sessions.update(
    user,
    session.id,
    moveFocus(normalizeFocus(session), name, user.at, at => localTime(at, user.zone)),
  )

/** Where no open app has completed it, and told its end by itself. */
reminds('FOCUS', user =>
  sessions.find(user, { status: running }).map(session => {
    const run = normalizeFocus(session)
    return { id: session.id, at: localTime(focusEndsAt(run) + focusGrace, user.zone), ...focusEnd(run) }
  }),
)

const leadsTo = { start: running, pause: paused, resume: running, complete: completed, cancel: cancelled }
const route = (name: FocusMove) => ({
  query: { id },
  run: ({ user, query }: { user: Owner; query: { id: number } }) => {
    const session = sessions.device.get(user, query.id)
    if (session.status === leadsTo[name]) return session // another device was faster
    // a pause from a tunnel stops no session that another device has resumed since
    const [at, , by] = sessions.written(user, session.id).status ?? [0, 0, '']
    const isLate = by !== user.device?.id && at > user.at
    if (isLate || !canMove(session, name)) refuse('这次专注的状态已经变了', verdict.unread)
    if (name === 'start')
      for (const other of sessions.find(user, sql`status IN ${[running, paused]} AND startTime <= ${user.now}`))
        move(user, other, 'cancel')
    return move(user, session, name)
  },
})

const figuresOf = (user: Owner, find: () => Iterable<Session>) =>
  summary(find, normalizeFocus, all => focusFigures(all, user.today))
const ofToday = (user: Owner) => sessions.each(user, sql`startTime >= ${user.today}`)

export default routes('/tallora/focus-session', sessions.crud, {
  'GET /active': { run: ({ user }) => sessions.first(user, { status: [running, paused] }) },
  'GET /today': { run: ({ user }) => ofToday(user) },
  'GET /completed': { run: ({ user }) => sessions.each(user, { status: completed }) },
  'GET /stats': { run: ({ user }) => figuresOf(user, () => sessions.each(user)) },
  'GET /today-stats': { run: ({ user }) => figuresOf(user, () => ofToday(user)) },
  'PUT /start': route('start'),
  'PUT /pause': route('pause'),
  'PUT /resume': route('resume'),
  'PUT /complete': route('complete'),
  'PUT /cancel': route('cancel'),
})
