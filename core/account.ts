import { type Day, toDateString } from './date'
import { limitTexts, usualTexts } from './limits'
import { cleaned, type Draft, fieldsOf, type Id, idField, idOf, joinList, parseList, textOf, toNumber } from './value'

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
}

export const accountType = { expense: 1, income: 2 } as const

export const accountTexts = limitTexts('account', { remark: usualTexts.remark, tags: usualTexts.tags })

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
  })
}

/** Takes entries in page form, in the server's form and in a mix of both; `typeValue` decides before `type`. */
export function buildAccountPayload(entry: Draft<AccountEntry>) {
  const type = entry.typeValue ?? (entry.type === 'income' ? accountType.income : entry.type)
  return {
    ...idField(entry),
    accountDate: toDateString(entry.accountDate || entry.date),
    type: toNumber(type) || accountType.expense,
    amount: toNumber(entry.amount),
    categoryId: idOf(entry.categoryId) || null,
    categoryName: textOf(entry.categoryName || entry.category),
    remark: textOf(entry.remark || entry.note),
    imageUrl: textOf(entry.imageUrl),
    walletId: idOf(entry.walletId) || null,
    tags: joinList(entry.tags),
  }
}
