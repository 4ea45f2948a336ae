/*
 * Turns one typed line into either a task or a booking, and suggests how to finish a line. Both
 * POST routes send the line through read, so the preview and the saved record rest on the same
 * decision; only quick-create writes. Suggestions are counted from the user's stored tasks, then
 * filtered, sorted and cut in the route.
 */
import type { DateTime } from '#core/date'
import { readLine } from '#core/line'
import { bookingsOfLine } from '#core/line-booking'
import { taskOfLine } from '#core/line-task'
import { buildTaskPayload } from '#core/task'
import { dueTimeOf } from '#core/task-due'
import { parseList } from '#core/value'
import { sql } from '../database'
import { text, within } from '../fields'
import type { Owner } from '../owner'
import { refuse } from '../refusal'
import { routes } from '../routes'
import { bookEntry } from './account'
import { tasks } from './task'

const line = { input: text(500).named('内容').required, type: text(20) }

/** Whoever doesn't say that it is a task, and names a price, has spent or earned it. */
function read({ input, type }: { input: string; type: string }, now: DateTime) {
  const reading = readLine(input, now)
  // Any type given switches this guess off, not only "task". A bare number isn't a price: it takes
  // one of these signs.
  const isPriced = !type && /[元块¥￥]/.test(input)
  const isBooked = reading.command === 'add_account'
  const bookings = isBooked ? reading.bookings : isPriced ? bookingsOfLine(input, now) : []
  // An empty list passes, and the line then becomes a task; two or more bookings are refused
  // rather than the first one being picked.
  if (!bookings || bookings.length > 1) refuse('一次只能记一笔，请分开记')
  const [booking] = bookings
  // The result holds a booking or a task, never both, so callers that have ruled out the booking
  // can use the task unchecked.
  return booking ? { booking } : { task: reading.command === 'add_task' ? reading.record : taskOfLine(input, now) }
}

interface Suggestion {
  text: string
  type: 'task' | 'category'
  frequency: number
}

/** The user's own titles that hold what he has typed; behind a "#" his tags, each with the text before it. */
function suggestionsFor({ db, id }: Owner, typed: string): Suggestion[] {
  // The first group is greedy and runs to the last "#": "a #b #c" gives "a #b #" and "c". A space
  // after the tag breaks the match, and the whole text is then looked for in titles. A lone "#"
  // gives an empty tag, which every tag begins with, so the test below is for undefined and not
  // for falsy.
  const [, before = '', tag] = typed.match(/^(.*[#＃])([^\s#＃]*)$/) ?? []
  if (tag === undefined)
    return db.all<Suggestion>(
      sql`SELECT title AS text, 'task' AS type, count(*) AS frequency FROM task
        WHERE owner = ${id} AND instr(lower(title), lower(${typed.trim()})) GROUP BY title`,
    )
  const uses = new Map<string, number>()
  // Grouped by the whole tag text, so that each distinct list is parsed once and its count added
  // to every tag in it: 3 tasks with "a,b" and 2 with "a" give a 5 and b 3.
  const found = sql`SELECT tags, count(*) AS count FROM task WHERE owner = ${id} AND tags <> '' GROUP BY tags`
  for (const { tags, count } of db.all<{ tags: string; count: number }>(found))
    for (const each of parseList(tags)) if (each.startsWith(tag)) uses.set(each, (uses.get(each) ?? 0) + count)
  return [...uses].map(([name, frequency]) => ({ text: before + name, type: 'category', frequency }))
}

export default routes('/tallora/quick-input', {
  'POST /parse': {
    body: line,
    run({ user, body }) {
      const { booking, task } = read(body, user.now)
      if (booking)
        return { entityType: 'account', title: booking.remark, dueDate: booking.accountDate, amount: booking.amount }
      const { title, dueDate, tags, priority } = task
      return { entityType: 'task', title, dueDate: dueDate.slice(0, 10), dueTime: dueTimeOf(task), tags, priority }
    },
  },
  'POST /quick-create': {
    body: line,
    run({ user, body }) {
      const { booking, task } = read(body, user.now)
      if (booking) return bookEntry(user, { ...booking, walletId: null }) // the usual wallets have no ids here
      // The new task is read back by its id, so the answer is the stored record and not the
      // payload.
      return tasks.get(user, tasks.create(user, tasks.sent.read(buildTaskPayload(task), user.zone)))
    },
  },
  'GET /suggestions': {
    query: { query: text(500).required, limit: within(1, 50).or(10) },
    // What repeats the query is dropped before the cut, so it takes no place within the limit.
    run: ({ user, query: { query, limit } }) =>
      suggestionsFor(user, query)
        .filter(suggestion => suggestion.text !== query)
        .sort((a, b) => b.frequency - a.frequency)
        .slice(0, limit),
  },
})
