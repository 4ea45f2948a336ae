/*
 * Keeps the bookings and answers sums over a period. Routes and other modules write through the
 * same records, so the derive rule ties a booking to its category whichever way it comes. Both
 * reports share one path: the entries of the days are read, cut down to what counts, and handed to
 * the sum that the report wants.
 */
import { accountFields, accountType, categoryShares, normalizeAccountEntry, sumsOf } from '#core/account'
import { entryType, otherCategory } from '#core/accountCategory'
import type { Day } from '#core/date'
import { decimals } from '#core/money'
import { sql } from '../database'
import { day } from '../fields'
import { dropForeign } from '../files'
import { markedWith, memberName } from '../groups'
import type { Row } from '../kinds'
import { summary } from '../long'
import type { Owner } from '../owner'
import { records } from '../records'
import { routes } from '../routes'
import { categoryOf, knowCategories } from './accountCategory'

export const entries = records('account', accountFields, {
  filters: ['type', 'categoryName', 'walletId'],
  index: ['accountDate', 'familyId', 'walletId'],
  offline: true,
  shared: {
    with: markedWith('familyId'),
    maker: [
      'accountDate',
      'type',
      'amount',
      'categoryId',
      'categoryName',
      'remark',
      'imageUrl',
      'walletId',
      'tags',
      'familyId',
    ],
    shows: ['accountDate', 'type', 'amount', 'categoryName', 'remark', 'imageUrl', 'familyId'],
    tells: memberName,
  },
  // An entry without a category is called 其他 here, as in the reports.
  title: entry => `${entry.categoryName || otherCategory} ¥${decimals(entry.amount)}`,
  /** A family shares what it spends: nobody's salary. */
  derive: (user, now, before) => ({
    ...categoryOf(user, now, before),
    ...(now.type === accountType.income && { familyId: null }),
  }),
  steps: [knowCategories('account'), dropForeign('account', 'imageUrl')],
})

/** Books what no form sent: a line of plain words, say, or an import. Answers the entry. */
export function bookEntry(user: Owner, entry: Partial<Row<typeof accountFields>> & { amount: number }) {
  // A missing date becomes the user's own day, which may differ from the server's. An empty
  // category name counts as missing too, hence || and not ??.
  const id = entries.create(user, {
    ...entry,
    accountDate: entry.accountDate ?? user.today,
    categoryName: entry.categoryName || otherCategory,
  })
  // create answers just the id, so the entry is read again to include what derive added.
  return entries.get(user, id)
}

const days = { startDate: day.named('开始日期').required, endDate: day.named('结束日期').required }
type Counted = Parameters<typeof sumsOf>[0]
/** What follows from the entries of these days. */
const fromDays = (
  user: Owner,
  { startDate, endDate }: { startDate: Day; endDate: Day },
  sumUp: (all: Counted) => unknown,
) => {
  // BETWEEN includes both ends, so the last day counts. It is a function, so summary decides when
  // to read.
  const found = () => entries.each(user, sql`accountDate BETWEEN ${startDate} AND ${endDate}`)
  // Keeps three fields of each entry, which is all that the sums take.
  const counted = (entry: object) => {
    const { type, amount, category } = normalizeAccountEntry(entry)
    return { type, amount, category }
  }
  return summary(found, counted, sumUp)
}

export default routes('/tallora/account', entries.crud, {
  'GET /report/statistics': {
    query: days,
    run: ({ user, query }) =>
      fromDays(user, query, all => {
        const { income, expense, balance } = sumsOf(all)
        return { totalIncome: income, totalExpense: expense, netIncome: balance }
      }),
  },
  'GET /report/category': {
    query: { ...days, type: entryType },
    // The query's number is turned into the word that categoryShares expects; whatever isn't
    // income counts as expense.
    run: ({ user, query }) =>
      fromDays(user, query, all => categoryShares(all, query.type === accountType.income ? 'income' : 'expense')),
  },
})
