/*
 * Checks on which day a repeating task comes back, how its rule reads, and what ticking does to a
 * list. The first tests call nextTask and repeatText directly; the later ones go through a small
 * list in memory that lends followTick its ways to find, make and drop a task. There a tick may
 * make the next task and taking it back may drop it, and what followTick returns is written onto
 * the ticked task.
 */
import { expect, test } from 'vitest'
import { addDays } from './date'
import { followTick, nextTask, repeatText } from './repeat'
import type { Fields } from './value'

const task = (fields: Fields) => ({ id: 1, title: '浇花', status: 0, dueDate: '2027-01-31T09:00:00', ...fields })
const daily = { repeatType: 1 }
/**
 * The rule keeps the 31st although February cuts it to the 28th; that is why a task due on 28
 * February goes on to 31 March.
 */
const monthly = { repeatType: 3, repeatNthDay: 31 }
/**
 * With an interval of 2, Friday 5 February leads to Monday the 15th: the week from the 8th is
 * skipped.
 */
const threeTimes = { repeatType: 2, repeatDays: '1,3,5' }

// 31 January 2027 is a Sunday
test.each<[Fields, string, string | undefined]>([
  [daily, '2027-01-31', '2027-02-01'],
  [daily, '2027-01-29', '2027-02-01'], // done before its day
  [daily, '2027-02-09', '2027-02-09'], // nine days late: today isn't over yet
  [{ ...daily, repeatInterval: 3 }, '2027-02-04', '2027-02-06'],
  [{ ...daily, dueDate: null }, '2027-02-09', '2027-02-10'],
  [threeTimes, '2027-01-31', '2027-02-01'],
  [threeTimes, '2027-02-06', '2027-02-08'],
  [{ ...threeTimes, repeatInterval: 2, dueDate: '2027-02-05T09:00:00' }, '2027-02-05', '2027-02-15'],
  [{ repeatType: 2 }, '2027-01-31', '2027-02-07'],
  [{ repeatType: 2, repeatDays: '1', dueDate: '2027-02-03T09:00:00' }, '2027-02-03', '2027-02-08'], // put off from Monday
  [monthly, '2027-01-31', '2027-02-28'],
  [{ ...monthly, dueDate: '2027-02-28T09:00:00' }, '2027-02-28', '2027-03-31'],
  [{ ...monthly, repeatNthDay: 5, repeatInterval: 2 }, '2027-06-05', '2027-07-05'],
  [{ ...daily, repeatEndDate: '2027-02-01T00:00:00' }, '2027-01-31', '2027-02-01'],
  [{ ...daily, repeatEndDate: '2027-02-01T00:00:00' }, '2027-02-02', undefined],
  [{ ...monthly, repeatInterval: 1e12 }, '2027-01-31', undefined],
  [{ ...monthly, repeatInterval: 1e9, repeatNthDay: -5 }, '2027-01-31', undefined], // it once never ended
  [{ repeatType: 0 }, '2027-01-31', undefined],
])('%j, done on %s, comes back on %s', (fields, day, next) => {
  // The time of day is kept; a task without a due date gets midnight. Where the rule has ended,
  // next is undefined and so must the result be.
  expect(nextTask(task(fields), day)?.dueDate).toBe(next && `${next}T${fields.dueDate === null ? '00' : '09'}:00:00`)
})

// Sunday is 0 but is read last, and an interval of 1 goes unsaid. A weekly rule without days takes
// the weekday of the due date, here a Sunday.
test.each([
  [daily, '每天'],
  [{ ...daily, repeatInterval: 3 }, '每3天'],
  [{ repeatType: 2, repeatDays: '0,1,3' }, '每周一、三、日'],
  [{ repeatType: 2, repeatInterval: 2 }, '每2周的周日'],
  [monthly, '每月31日'],
  [{ repeatType: 3, repeatInterval: 2, repeatNthDay: 5 }, '每2个月的5日'],
  [{}, ''],
])('%j reads "%s"', (rule, text) => expect(repeatText(task(rule))).toBe(text))

test('all else comes along: subtasks are open again, ends and reminders keep their distance', () => {
  const subtasks = [{ title: '打水', completed: true, reminderTime: '2027-01-31T08:00:00' }]
  const more = { tags: '生活', endDate: '2027-02-01', reminderTime: '2027-01-30T09:00:00', subtasks }
  // Everything moves by the same 28 days that lead from 31 January to 28 February, so the end on 1
  // February becomes 1 March.
  expect(nextTask(task({ ...monthly, ...more }), '2027-01-31')).toMatchObject({
    title: '浇花',
    tags: '生活',
    repeatNthDay: 31,
    endDate: '2027-03-01',
    reminderTime: '2027-02-27T09:00:00',
    subtasks: [{ title: '打水', completed: false, reminderTime: '2027-02-28T08:00:00' }],
  })
})

/** A list in which tasks are ticked and opened again. */
function list(first: Fields) {
  const tasks = new Map([['1', task(first) as Fields]])
  const set = (id: string, fields: Fields, today = '') => {
    const before = tasks.get(id)!
    const now = { ...before, ...fields }
    // Runs before the ticked task is stored, so find still gives its old state.
    const followed = followTick(now, before, today, {
      find: id => tasks.get(id),
      make: made => {
        // The size yields a free id only as long as the newest task is the one dropped, as in
        // these tests.
        const id = String(tasks.size + 1)
        tasks.set(id, { ...made, id })
        return id
      },
      drop: ({ id }) => void tasks.delete(String(id)),
    })
    // What followTick returns goes last and wins over the fields just set.
    tasks.set(id, { ...now, ...followed })
  }
  const open = () => [...tasks.values()].filter(({ status }) => status === 0)
  return { set, open }
}

test.each<[string, Fields, string]>([
  ['daily', daily, '2027-04-30'],
  ['on three weekdays', threeTimes, '2027-04-30'],
  ['on the 31st', monthly, '2027-04-30'],
])('a task %s that is done for three months, sometimes late or taken back, stands open once', (_name, rule, last) => {
  const { set, open } = list(rule)
  for (let day = '2027-01-31', i = 0; day <= last; day = addDays(day, 1), i++) {
    const [due, ...others] = open()
    expect(others).toEqual([])
    // "T24" sorts after every time of that day and before the next day, so a task due later today
    // may be done already.
    if (String(due?.dueDate) > `${day}T24` || i % 5 === 3) continue // not yet, or forgotten
    const id = String(due?.id)
    set(id, { status: 2 }, day)
    if (i % 7) continue
    // done and taken back, the next one too
    const next = String(open()[0]?.id)
    // Taken back in reverse order, so that each tick finds its next task untouched and can drop
    // it.
    set(next, { status: 2 }, day)
    set(next, { status: 0 }, day)
    set(id, { status: 0 }, day)
    expect(open()).toMatchObject([{ ...due, next: '' }])
    // Ticked once more, or the walk would stay on this task.
    set(id, { status: 2 }, day)
  }
  expect(open()).toHaveLength(1)
  expect(String(open()[0]?.dueDate) >= last).toBe(true)
})

test('a next task that somebody changed stays when the tick is taken back, and keeps the rule', () => {
  const { set, open } = list(daily)
  set('1', { status: 2 }, '2027-01-31')
  set('2', { title: '浇树' })
  set('1', { status: 0 })
  // The changed task isn't dropped, so both are open. The first gives up its rule, or two tasks
  // would repeat side by side.
  expect(open()).toMatchObject([
    { id: 1, repeatType: 0 },
    { title: '浇树', repeatType: 1 },
  ])
})
