import { type DateTime, toDateTimeString } from './date'
import {
  cleaned,
  type Draft,
  fieldsOf,
  type Id,
  idField,
  idOf,
  joinList,
  lookUp,
  parseList,
  textOf,
  toNumber,
} from './value'

export interface Memo {
  id: Id
  title: string
  content: string
  category: string
  /** A hex colour or one of the names in `memoColorNames`. */
  color: string
  isPinned: boolean
  tags: string[]
  sortOrder: number
  createTime: DateTime
  createdAt: DateTime
}

export const memoColorNames = {
  red: '#FEE2E2',
  orange: '#FFEDD5',
  yellow: '#FEF3C7',
  green: '#D1FAE5',
  blue: '#DBEAFE',
  purple: '#EDE9FE',
} as const

const defaultColor = memoColorNames.yellow

/** The colour that a memo shows. */
export const memoColor = (color: string): string => lookUp(memoColorNames, color) ?? (color || defaultColor)

export function normalizeMemo(value?: unknown): Memo {
  const record = fieldsOf(value)
  const createTime = toDateTimeString(record.createTime || record.createdAt)
  return cleaned(record, {
    id: idOf(record.id),
    title: textOf(record.title),
    content: textOf(record.content),
    category: textOf(record.category) || 'default',
    color: textOf(record.color) || defaultColor,
    isPinned: Boolean(record.isPinned),
    tags: parseList(record.tags),
    sortOrder: toNumber(record.sortOrder),
    createTime,
    createdAt: createTime,
  })
}

/** Fields that are left out take their defaults: an update passes the whole memo. */
export function buildMemoPayload(memo: Draft<Memo>) {
  return {
    ...idField(memo),
    title: textOf(memo.title).trim(),
    content: textOf(memo.content).trim(),
    category: textOf(memo.category) || 'default',
    isPinned: Boolean(memo.isPinned),
    color: textOf(memo.color) || defaultColor,
    tags: joinList(memo.tags),
    sortOrder: toNumber(memo.sortOrder),
  }
}
