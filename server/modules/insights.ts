/*
 * Tells a user what stands out in his records. Insights are worked out when the list is first
 * asked for in a week, stored, and from then on listed, counted and marked as read. Productivity,
 * anomalies and goal predictions aren't stored: each request hands summary a way to walk the rows,
 * a function that picks what is needed of a row, and one that makes the answer from all that was
 * picked.
 */
import { accountType, normalizeAccountEntry } from '#core/account'
import { addDays, mondayOf } from '#core/date'
import { goalStatus } from '#core/goal'
import {
  anomaliesOf,
  firstCompared,
  firstLookedAt,
  firstUsualDay,
  type InsightCategory,
  insightCategories,
  insightsOf,
  predictionOf,
  productivityOf,
} from '#core/insight'
import { taskStatus } from '#core/task'
import { sql } from '../database'
import { recordsIn } from '../days'
import { day, id, oneOf, text } from '../fields'
import { summary } from '../long'
import type { Owner } from '../owner'
import { records } from '../records'
import { routes } from '../routes'
import { survey } from '../survey'
import { entries } from './account'
import { goals } from './goal'
import { checkIns, habits } from './habit'
import { isDoneByHimself, tasks } from './task'

const [unread, read] = [0, 1]

const insights = records(
  'insight',
  {
    category: oneOf<InsightCategory>(...insightCategories.map(({ value }) => value)),
    status: oneOf(unread, read),
    title: text(100),
    content: text(500),
    /** The Monday of the week that it was made in. */
    week: day,
  },
  { backup: false, filters: ['category'], index: ['week'] },
)

const findInsights = survey('insights', (user: Owner) =>
  insightsOf(recordsIn(user, { from: firstCompared(user.today), to: user.today }), user.today),
)

/** What is unusual follows from bookings and check-ins. */
function* unusual(user: Owner) {
  // The same first day bounds both bookings and check-ins, so older rows aren't read at all.
  const first = firstUsualDay(user.today)
  const isExpense = sql`type = ${accountType.expense} AND accountDate >= ${first}`
  for (const entry of entries.each(user, isExpense)) {
    const { type, amount, category, date } = normalizeAccountEntry(entry)
    // Each item has one key, entry or checkIn, which lets two kinds of rows travel in one stream
    // and be told apart at its end.
    yield { entry: { type, amount, category, date } }
  }
  for (const { habitId, day } of checkIns.each(user, sql`day >= ${first}`)) yield { checkIn: { habitId, day } }
}
/** Weekly habits have no streaks of days. */
const daily = (user: Owner) =>
  habits.find(user, sql`status = 'active' AND frequency <= 3 AND coalesce(endDate, ${user.today}) >= ${user.today}`)

export default routes('/tallora/insights', {
  'GET /list': {
    query: insights.asked,
    /** The first one in a week who asks finds what is new. */
    prepare: async ({ user, query }) => {
      // The week follows the user's own calendar: on Sunday, 31 January 2027, it is that of 25
      // January, and a day later a new one begins.
      const week = mondayOf(user.today)
      // A function, because it is asked twice, before and after the survey. A week in which
      // nothing was found leaves no record, so the next request looks again.
      const isMade = () => insights.first(user, { week }) !== undefined
      const found = isMade() ? [] : await findInsights(user, {})
      return () => {
        // Another request may have stored this week's insights while the survey was awaited;
        // without this second look they would be there twice. Nothing is awaited between the look
        // and the writing. The last insight is created first, which gives the first one found the
        // newest record.
        if (!isMade()) for (const insight of found.reverse()) insights.create(user, { ...insight, week })
        return insights.list(user, query)
      }
    },
  },
  'GET /stats': {
    run({ user }) {
      // A status is either unread or read, so what isn't unread needs no query of its own.
      const [total, left] = [insights.count(user), insights.count(user, { status: unread })]
      return { total, unread: left, read: total - left }
    },
  },
  'PUT /mark-read': { query: { id }, run: ({ user, query }) => !!insights.update(user, query.id, { status: read }) },
  'GET /productivity': {
    run({ user }) {
      const [first, last] = [firstLookedAt(user.today), user.today]
      // Completions have a time of day, so the end is the next day, excluded. With 31 January as
      // the last day, one at 23:59 still counts; comparing with the day itself would lose it.
      const isDone = sql`${isDoneByHimself} AND completeTime >= ${first} AND completeTime < ${addDays(last, 1)}`
      // A task's endDate goes before the day of its dueDate. One that has neither gives null,
      // which is in no range, and is left out.
      const isDue = sql`coalesce(endDate, date(dueDate)) BETWEEN ${first} AND ${last}`
      const isOpen = sql`status IN ${[taskStatus.open, taskStatus.doing]}`
      return summary(
        () => tasks.each(user, sql`(${isDone}) OR (${isOpen} AND ${isDue})`),
        ({ completeTime }) => ({ completeTime }),
        all => productivityOf(all, user.today),
      )
    },
  },
  'GET /anomalies': {
    // Takes the two kinds apart again: an item without the wanted key falls back to an empty list,
    // which flatMap drops.
    run: ({ user }) =>
      summary(
        () => unusual(user),
        found => found,
        all =>
          anomaliesOf(
            {
              entries: all.flatMap(({ entry = [] }) => entry),
              habits: daily(user),
              checkIns: all.flatMap(({ checkIn = [] }) => checkIn),
            },
            user.today,
          ),
      ),
  },
  'GET /goals-prediction': {
    // Goals without a target or an end can't be predicted and are left out by the query, so the
    // empty endDate below merely satisfies the type. A goal without a start date counts from the
    // day it was created, the first ten characters of createTime.
    run: ({ user }) =>
      summary(
        () => goals.each(user, sql`status = ${goalStatus.active} AND targetValue > 0 AND endDate IS NOT NULL`),
        ({ startDate, endDate, createTime, ...goal }) =>
          predictionOf(
            { ...goal, startDate: startDate ?? createTime.slice(0, 10), endDate: endDate ?? '' },
            user.today,
          ),
        all => all,
      ),
  },
})
