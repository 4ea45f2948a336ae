/*
 * Keeps focus sessions and leads them through start, pause, resume, complete and cancel. Clients
 * can't write status or times directly: each move is checked here, worked out by the shared focus
 * code from the normalized session, and stored as one update. A start first ends the sessions that
 * go on, so that one runs at a time. The time of a move is user.at, which may lie before its
 * arrival, and the checks for lateness rest on that. Reminders and figures read the same sessions.
 */
import { verdict } from '#core/change'
import {
  canMove,
  endForNext,
  type FocusMove,
  focusEnd,
  focusEndsAt,
  focusFields,
  focusGrace,
  focusLook,
  focusStatus,
  mostBreaks,
  moveFocus,
  normalizeFocus,
} from '#core/focus'
import { focusFigures } from '#core/focus-figures'
import { localTime } from '#core/zone'
import { sql } from '../database'
import { dateTime, flag, id, list, oneOf, record, whole } from '../fields'
import { summary } from '../long'
import type { Owner } from '../owner'
import { records } from '../records'
import { refuse } from '../refusal'
import { reminds } from '../reminders'
import { routes } from '../routes'

const { open, running, paused, completed, cancelled } = focusStatus

/**
 * The locked fields belong together: breaks, ranBefore and runningSince are what a duration is
 * worked out from, so a move writes them as a set. The step for older data fills taskTitle from
 * the owner's task and keeps the old title where there is none.
 */
export const sessions = records(
  'focus',
  {
    ...focusFields,
    /** Only moves change what follows. */
    status: oneOf(open, running, paused, completed, cancelled).locked,
    startTime: dateTime.locked,
    endTime: dateTime.locked,
    actualDuration: whole.locked,
    breaks: list(record({ startTime: dateTime, duration: whole }).required, mostBreaks).named('暂停记录').locked,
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

const clockOf = (user: Owner) => (at: number) => localTime(at, user.zone)
/**
 * The session is normalized first, so the move is reckoned from its state in that form, at the
 * time the user made it.
 */
const move = (user: Owner, session: Session, name: FocusMove) =>
  sessions.update(user, session.id, moveFocus(normalizeFocus(session), name, user.at, clockOf(user)))

/** A backup may have brought thousands that go on: so many end with each start, the newest first. */
const mostEnded = 100

function start(user: Owner, session: Session) {
  // Sessions that began after this start are left alone: one dated 10:00 that arrives at 11:00
  // doesn't end another begun at 10:30.
  const goesOn = sql`status IN ${[running, paused]} AND startTime <= ${user.now}`
  for (const other of sessions.find(user, goesOn, { order: sql`id DESC`, limit: mostEnded }))
    sessions.update(user, other.id, endForNext(normalizeFocus(other), user.at, clockOf(user)) ?? {})
  return move(user, session, 'start')
}

/** Where no open app has completed it, and told its end by itself. */
reminds('FOCUS', user =>
  sessions.find(user, { status: running }, { order: sql`id DESC`, limit: mostEnded }).map(session => {
    const run = normalizeFocus(session)
    // The reminder is set to the reckoned end plus the grace, in the user's local time.
    return { id: session.id, at: localTime(focusEndsAt(run) + focusGrace, user.zone), ...focusEnd(run) }
  }),
)

/**
 * Start and resume lead to the same status, so either one, sent to a running session, is answered
 * as done.
 */
const leadsTo = { start: running, pause: paused, resume: running, complete: completed, cancel: cancelled }
const route = (name: FocusMove) => ({
  query: { id },
  run: ({ user, query }: { user: Owner; query: { id: number } }) => {
    const session = sessions.device.get(user, query.id)
    // This has to come before the check below, which would refuse the repeated move.
    if (session.status === leadsTo[name]) return session // another device was faster
    // a pause from a tunnel stops no session that another device has resumed since
    const [at, , by] = sessions.signaturesOf(user, session.id).status ?? [0, 0, '']
    // Late means that another device set the status at a later time than this move's. A resume at
    // minute 12 beats a pause made at minute 5 on the phone; the device's own moves are exempt. A
    // status without a signature counts as set at 0.
    const isLate = by !== user.device?.id && at > user.at
    if (isLate || !canMove(session, name)) refuse('这次专注的状态已经变了', verdict.unread)
    return name === 'start' ? start(user, session) : move(user, session, name)
  },
})

/**
 * Takes a function instead of the rows, so summary decides when they are read.
 */
const figuresOf = (user: Owner, find: () => Iterable<Session>) =>
  summary(find, normalizeFocus, all => focusFigures(all, user.today))
const ofToday = (user: Owner) => sessions.each(user, sql`startTime >= ${user.today}`)

export default routes('/tallora/focus-session', sessions.crud, {
  /** One that starts as soon as it is made comes as one write. */
  'POST /create': {
    query: { start: flag },
    body: sessions.sent,
    run({ user, query, body }) {
      const id = sessions.device.create(user, body)
      const session = sessions.get(user, id)
      // If the new session can't be started, it is still created and its id returned.
      if (query.start && canMove(session, 'start')) start(user, session)
      return id
    },
  },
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
