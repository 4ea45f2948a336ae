/*
 * Plays sessions through `moveFocus` at made-up moments, then checks what the figures make of a
 * fixed list. `after` builds a session move by move from one start, so the tests of the timer need
 * no real time. The later tests share `sessions` and `today`, and a change to either shifts the
 * expected numbers in both of them.
 */
import { expect, test } from 'vitest'
import { type FocusMove, focusLeft, focusMinutes, mostBreaks, moveFocus, normalizeFocus } from './focus'
import { focusByMode, focusByTask, focusFigures, focusHistory, focusWeek } from './focus-figures'

const start = Date.parse('2027-03-10T09:00:00Z')
/**
 * Shows UTC without the Z. `endBreak` puts the Z back before it parses, so the length of a pause
 * comes out right to the second.
 */
const clock = (at: number) => new Date(at).toISOString().slice(0, 19)
/** A session of 25 minutes, moved on at these minutes. */
function after(...moves: [FocusMove, number][]) {
  let session = normalizeFocus({ id: 1 })
  // `moveFocus` returns just the fields that change, so they are laid over the session before the
  // next move. It doesn't ask `canMove`: the moves given here have to be in a possible order.
  for (const [move, minute] of moves)
    session = normalizeFocus({ ...session, ...moveFocus(session, move, start + minute * 60_000, clock) })
  return session
}

// The expected values are status, minutes, end and pauses. Paused at 5 and resumed at 15, a
// session has 20 minutes left and ends at 09:35, though it is completed at minute 90. One that ran
// out gets status 3 even from cancel or pause.
test.each([
  ['in time', after(['start', 0], ['complete', 25]), [3, 25, '09:25', []]],
  ['early', after(['start', 0], ['complete', 10.4]), [3, 10, '09:10', []]],
  ['an hour later', after(['start', 0], ['complete', 85]), [3, 25, '09:25', []]],
  [
    'paused once, left alone',
    after(['start', 0], ['pause', 5], ['resume', 15], ['complete', 90]),
    [3, 25, '09:35', [10]],
  ],
  ['cancelled', after(['start', 0], ['cancel', 4]), [4, 4, '09:04', []]],
  ['cancelled in a pause', after(['start', 0], ['pause', 4], ['cancel', 9]), [4, 4, '09:09', [5]]],
  ['run out before it was cancelled', after(['start', 0], ['cancel', 60]), [3, 25, '09:25', []]],
  ['run out before it was paused', after(['start', 0], ['pause', 60]), [3, 25, '09:25', []]],
])('a session completed %s', (_how, session, [status, minutes, end, breaks]) => {
  expect(session).toMatchObject({ status, actualDuration: minutes, startTime: '2027-03-10T09:00:00' })
  expect([session.endTime.slice(11, 16), session.breaks.map(({ duration }) => duration)]).toEqual([end, breaks])
})

test('a pause stops the clock to the second', () => {
  const session = after(['start', 0], ['pause', 5.5], ['resume', 30])
  // 5.5 minutes ran before the pause and 1 after minute 30, which leaves 18.5 of 25.
  expect(focusLeft(session, start + 31 * 60_000)).toBe(18.5 * 60_000)
  // `runningSince` is 0 in a pause, so the moment asked for makes no difference.
  expect(focusLeft(after(['start', 0], ['pause', 5]), start + 999 * 60_000)).toBe(20 * 60_000)
})

test('one pause too many lengthens the last', () => {
  // Between two pauses it runs for 0.01 minutes, about 2 minutes in all, so the session doesn't
  // run out before the last move.
  const pauses = Array.from({ length: mostBreaks + 1 }, (_, i): [FocusMove, number][] => [
    ['pause', i],
    ['resume', i + 0.99],
  ])
  const { breaks } = after(['start', 0], ...pauses.flat())
  // The pause at minute 200 gets no entry of its own. Its resume measures from the last entry,
  // begun at 199: 1.99 minutes, rounded to 2.
  expect([breaks.length, breaks.at(-2)?.duration, breaks.at(-1)?.duration]).toEqual([mostBreaks, 1, 2])
})

test('records of any form are read', () => {
  const odd = normalizeFocus({ status: '3', breaks: 'none', plannedDuration: 'x', taskId: 0 })
  expect(odd).toMatchObject({ isCompleted: true, breaks: [], plannedDuration: 25, mode: 'pomodoro', taskId: null })
  // Without an end and with no minutes run, the planned 25 are shown.
  expect(focusMinutes(odd)).toBe(25)
})

const today = '2027-03-10' // a Wednesday
/**
 * `more` comes last, so it can replace the status too. The end equals the start because the
 * figures read `actualDuration` alone.
 */
const session = (startTime: string, actualDuration: number, more = {}) =>
  normalizeFocus({ startTime, endTime: startTime, actualDuration, status: 3, ...more })
/**
 * 2027-03-08 is the Monday of this week and 03-07 the Sunday before it. Task 1 comes as a number
 * and as a text, and the last session has never begun.
 */
const sessions = [
  session('2027-03-10T09:00:00', 25, { taskId: 1, taskTitle: '写信' }),
  session('2027-03-10T09:30:00', 5, { mode: 'shortBreak' }),
  session('2027-03-10T10:00:00', 7, { status: 4 }),
  session('2027-03-08T09:00:00', 50, { mode: 'custom', taskId: '2' }),
  session('2027-03-08T23:59:00', 26, { taskId: '1' }),
  session('2027-03-07T09:00:00', 25),
  normalizeFocus({ status: 0 }),
]

test('rests and what was cancelled count as no focus', () => {
  expect(focusFigures(sessions, today)).toEqual({
    totalFocusTime: 126,
    todayFocusTime: 25,
    sessionCount: 2,
    averageSessionDuration: 32,
  })
  // Monday has 50 and 26 minutes; Sunday's 25 belong to the week before.
  expect(focusWeek(sessions, today).map(({ value }) => value)).toEqual([76, 0, 25, 0, 0, 0, 0])
  expect(focusByMode(sessions).map(({ name, count, minutes, share }) => [name, count, minutes, share])).toEqual([
    ['番茄专注', 3, 76, 60],
    ['短休息', 1, 5, 20],
    ['自定义', 1, 50, 20],
  ])
  expect(focusByTask(sessions).map(({ title, count, minutes }) => [title, count, minutes])).toEqual([
    ['写信', 2, 51],
    ['未命名任务', 1, 50],
  ])
})

test('the history by day, as far back as was asked for', () => {
  const daysOf = (period: Parameters<typeof focusHistory>[1]['period'], status?: number) =>
    focusHistory(sessions, { period, status, today }).map(({ title, summary }) => `${title} ${summary}`)
  // The 7 minutes are those of the cancelled session, and the rest of 5 is left out: 25 + 7 = 32.
  const ofToday = '今天 2次专注 · 32分钟'
  const ofMonday = '03月08日 2次专注 · 1小时16分钟'
  expect(daysOf('全部')).toEqual([ofToday, ofMonday, '03月07日 1次专注 · 25分钟'])
  expect(daysOf('本周')).toEqual([ofToday, ofMonday])
  expect(daysOf('今天', 4)).toEqual(['今天 1次专注 · 7分钟'])
})
