import { accountType } from '#core/account'
import { readQuickInput, taskOfLine } from '#core/quick-input'
import { buildTaskPayload } from '#core/task'
import { parseList } from '#core/value'
import { isIncome } from '#core/voice-command'
import { sql } from '../database'
import { text, within } from '../fields'
import type { Owner } from '../owner'
import { routes } from '../routes'
import { bookEntry } from './account'
import { tasks } from './task'

const line = { input: text(500).named('内容').required }

interface Suggestion {
  text: string
  type: 'task' | 'category'
  frequency: number
}

/** The user's own titles that hold what he has typed; behind a "#" his tags, each with the text before it. */
function suggestionsFor({ db, id }: Owner, typed: string): Suggestion[] {
  const [, before = '', tag] = typed.match(/^(.*[#＃])([^\s#＃]*)$/) ?? []
  if (tag === undefined)
    return db.all<Suggestion>(
      sql`SELECT title AS text, 'task' AS type, count(*) AS frequency FROM task
        WHERE owner = ${id} AND instr(lower(title), lower(${typed.trim()})) GROUP BY title`,
    )
  const uses = new Map<string, number>()
  const found = sql`SELECT tags, count(*) AS count FROM task WHERE owner = ${id} AND tags <> '' GROUP BY tags`
  for (const { tags, count } of db.all<{ tags: string; count: number }>(found))
    for (const each of parseList(tags)) if (each.startsWith(tag)) uses.set(each, (uses.get(each) ?? 0) + count)
  return [...uses].map(([name, frequency]) => ({ text: before + name, type: 'category', frequency }))
}

export default routes('/tallora/quick-input', {
  'POST /parse': { body: line, run: ({ user, body }) => readQuickInput(body.input, user.now) },
  'POST /quick-create': {
    body: { ...line, type: text(20) },
    /** Whoever doesn't say that it is a task, and names an amount, has spent or earned it. */
    run: ({ user, body }) => {
      const { amount, title, dueDate } = readQuickInput(body.input, user.now)
      const type = isIncome(body.input) ? accountType.income : accountType.expense
      if (!body.type && amount) return bookEntry(user, { type, amount, remark: title, accountDate: dueDate || null })
      const values = tasks.sent.read(buildTaskPayload(taskOfLine(body.input, user.now)), user.zone)
      return tasks.get(user, tasks.create(user, values))
    },
  },
  'GET /suggestions': {
    query: { query: text(500).required, limit: within(1, 50).or(10) },
    run: ({ user, query: { query, limit } }) =>
      suggestionsFor(user, query)
        .filter(suggestion => suggestion.text !== query)
        .sort((a, b) => b.frequency - a.frequency)
        .slice(0, limit),
  },
})
