import { accountType, entryType, otherCategory } from './accountCategory'
import { addDays, type Day, toDateString } from './date'
import { day, id, picture, words, yuan } from './fields'
import { limited, limitTexts, takes, usualTexts } from './limits'
import { roundYuan, sumYuan } from './money'
import { datedTitle, type Month, weekdayTitle } from './month'
import {
  cleaned,
  compareTexts,
  type Draft,
  fieldsOf,
  groupBy,
  type Id,
  idField,
  idOf,
  joinList,
  parseList,
  percentOf,
  textOf,
  toNumber,
} from './value'

/** An entry of the book: what was earned or spent. */
export interface AccountEntry {
  id: Id
  /** The server's form of `type`. */
  typeValue: number
  type: 'income' | 'expense'
  /** Yuan. */
  amount: number
  accountDate: Day
  date: Day
  categoryId: Id
  categoryName: string
  category: string
  remark: string
  note: string
  imageUrl: string
  walletId: Id
  tags: string[]
  /** The family that it was spent for, and that sees it. */
  familyId: Id
}

export { accountType }

export const accountTexts = limitTexts('account', {
  categoryName: { name: '分类', longest: 50 },
  remark: usualTexts.remark,
  tags: usualTexts.tags,
})

export const accountFields = takes('account', {
  accountDate: day.named('日期'),
  type: entryType,
  amount: yuan,
  categoryId: id.or(null).tiedTo('accountCategory'),
  categoryName: limited(accountTexts.categoryName),
  remark: limited(accountTexts.remark),
  imageUrl: picture.named('图片'),
  walletId: id.or(null).tiedTo('accountWallet'),
  tags: limited(accountTexts.tags, words),
  familyId: id.or(null).tiedTo('group'),
})

export function normalizeAccountEntry(value?: unknown): AccountEntry {
  const record = fieldsOf(value)
  // an entry that comes in page form, from a backup, has its kind as a word in `type` and as a number beside it
  const typeValue = toNumber(record.type, toNumber(record.typeValue, accountType.expense))
  const date = toDateString(record.accountDate || record.date)
  const category = textOf(record.categoryName || record.category)
  const remark = textOf(record.remark || record.note)
  return cleaned(record, {
    id: idOf(record.id),
    typeValue,
    type: typeValue === accountType.income ? 'income' : 'expense',
    amount: toNumber(record.amount),
    accountDate: date,
    date,
    categoryId: idOf(record.categoryId),
    categoryName: category,
    category,
    remark,
    note: remark,
    imageUrl: textOf(record.imageUrl),
    walletId: idOf(record.walletId),
    tags: parseList(record.tags),
    familyId: idOf(record.familyId),
  })
}

/** Takes entries in page form, in the server's form and in a mix of both; `typeValue` decides before `type`. */
export function buildAccountPayload(entry: Draft<AccountEntry>) {
  const type = entry.typeValue ?? (entry.type === 'income' ? accountType.income : entry.type)
  return {
    ...idField(entry),
    accountDate: toDateString(entry.accountDate || entry.date),
    type: toNumber(type) || accountType.expense,
    amount: roundYuan(toNumber(entry.amount)),
    categoryId: idOf(entry.categoryId) || null,
    categoryName: textOf(entry.categoryName || entry.category),
    remark: textOf(entry.remark || entry.note),
    imageUrl: textOf(entry.imageUrl),
    walletId: idOf(entry.walletId) || null,
    tags: joinList(entry.tags),
    familyId: idOf(entry.familyId) || null,
  }
}

type Kind = AccountEntry['type']
/** What counting needs to know of an entry. */
type Counted = Pick<AccountEntry, 'type' | 'amount' | 'category'>

export function sumsOf(entries: readonly Counted[]) {
  const sum = (type: Kind) => sumYuan(entries.filter(entry => entry.type === type).map(({ amount }) => amount))
  const [income, expense] = [sum('income'), sum('expense')]
  return { income, expense, balance: sumYuan([income, -expense]) }
}

/** Entries without a day belong to no month. */
export const entriesOf = <Entry extends { date: Day }>(entries: readonly Entry[], month: Month) =>
  entries.filter(({ date }) => date.startsWith(month))

/** What a month comes to: all that show it count by this, pages, cards and the server. */
export const monthSums = (entries: readonly AccountEntry[], month: Month) => sumsOf(entriesOf(entries, month))

/** What each category comes to. */
export function categorySums(entries: readonly Counted[], type: Kind) {
  const counted = entries.filter(entry => entry.type === type)
  return groupBy(counted, ({ category }) => category || otherCategory).map(([category, group]) => ({
    category,
    amount: sumYuan(group.map(({ amount }) => amount)),
  }))
}

export interface CategoryShare {
  category: string
  amount: number
  /** Whole. */
  percent: number
}

/** How the expenses, or the income, are spread over the categories: the largest first. */
export function categoryShares(entries: readonly Counted[], type: Kind): CategoryShare[] {
  const sums = categorySums(entries, type)
  const total = sumYuan(sums.map(({ amount }) => amount))
  return sums
    .map(sum => ({ ...sum, percent: percentOf(sum.amount, total) }))
    .sort((one, other) => other.amount - one.amount)
}

const newestFirst = (entries: readonly AccountEntry[]) =>
  [...entries].sort((one, other) => compareTexts(other.date, one.date))

/** The newest day first. What has no day was written down just now. */
export const entriesByDay = (entries: readonly AccountEntry[], today: Day) =>
  groupBy(newestFirst(entries), ({ date }) => date || today).map(([day, entries]) => ({ day, entries }))

/** "今天", "昨天", "1月31日 周日", "2025年12月31日 周三" */
export function dayHeading(day: Day, today: Day) {
  if (day === today) return '今天'
  return day === addDays(today, -1) ? '昨天' : `${datedTitle(day, today)} ${weekdayTitle(day)}`
}
