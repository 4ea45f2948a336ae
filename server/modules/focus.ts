import { verdict } from '#core/change'
import { canMove, type FocusMove, focusStatus, moveFocus, normalizeFocus } from '#core/focus'
import { focusFigures } from '#core/focus-figures'
import { sql } from '../database'
import { anything, dateTime, id, oneOf, text, whole, within } from '../fields'
import { localTime, type Owner } from '../owner'
import { records } from '../records'
import { refuse } from '../refusal'
import { routes } from '../routes'
import { tasks } from './task'

const { open, running, paused, completed, cancelled } = focusStatus

const sessions = records(
  'focus',
  {
    taskId: id.or(null),
    /** Sessions outlive their task. */
    taskTitle: text(200).named('事项标题'),
    mode: oneOf('pomodoro', 'shortBreak', 'longBreak', 'custom').named('模式'),
    plannedDuration: within(1, 1440).or(25).named('计划时长'),
    notes: text(500).named('备注'),
    /** The timer goes on with a session under this id until it hears of the server's. */
    tempId: text(100),
    /** Only moves change what follows. */
    status: oneOf(open, running, paused, completed, cancelled).locked,
    startTime: dateTime.locked,
    endTime: dateTime.locked,
    actualDuration: whole.locked,
    breaks: anything(Infinity).or([]).locked,
    runningSince: whole.locked,
    ranBefore: whole.locked,
  },
  { index: ['status'] },
)
type Session = ReturnType<typeof sessions.get>

/** With its task's present title. */
function tell(user: Owner, session: Session) {
  const task = session.taskId && tasks.first(user, sql`id = ${session.taskId}`)
  return task ? { ...session, taskTitle: task.title } : session
}
function* tellAll(user: Owner, found: Iterable<Session>) {
  for (const session of found) yield tell(user, session)
}

const move = (user: Owner, session: Session, name: FocusMove) =>
  sessions.update(
    user,
    session.id,
    moveFocus(normalizeFocus(session), name, user.at, at => localTime(at, user.zone)),
  )

const leadsTo = { start: running, pause: paused, resume: running, complete: completed, cancel: cancelled }
const route = (name: FocusMove) => ({
  query: { id },
  run: ({ user, query }: { user: Owner; query: { id: number } }) => {
    const session = sessions.known(user, query.id)
    if (session.status === leadsTo[name]) return tell(user, session) // another device was faster
    if (!canMove(session, name)) refuse('这次专注的状态已经变了', verdict.unread)
    if (name === 'start')
      for (const other of sessions.find(user, sql`status IN ${[running, paused]} AND startTime <= ${user.now}`))
        move(user, other, 'cancel')
    return tell(user, move(user, session, name))
  },
})

const reads = [sessions.kind, tasks.kind]
const figuresOf = (user: Owner, found: Iterable<Session>) => focusFigures([...found].map(normalizeFocus), user.today)
const ofToday = (user: Owner) => sessions.each(user, sql`startTime >= ${user.today}`)

export default routes('/tallora/focus-session', sessions.crud, {
  'GET /list': {
    reads,
    query: sessions.asked,
    run: ({ user, query }) => {
      if (!query.pageNo) return tellAll(user, sessions.each(user))
      const { list, total } = sessions.page(user, query)
      return { list: [...tellAll(user, list)], total }
    },
  },
  'GET /detail': {
    reads,
    query: { id },
    run: ({ user, query }) => tell(user, sessions.known(user, query.id)),
  },
  'GET /active': {
    run: ({ user }) => {
      const session = sessions.first(user, { status: [running, paused] })
      return session && tell(user, session)
    },
  },
  'GET /today': { run: ({ user }) => tellAll(user, ofToday(user)) },
  'GET /completed': { run: ({ user }) => tellAll(user, sessions.each(user, { status: completed })) },
  'GET /stats': { run: ({ user }) => figuresOf(user, sessions.each(user)) },
  'GET /today-stats': { run: ({ user }) => figuresOf(user, ofToday(user)) },
  'PUT /start': route('start'),
  'PUT /pause': route('pause'),
  'PUT /resume': route('resume'),
  'PUT /complete': route('complete'),
  'PUT /cancel': route('cancel'),
})
