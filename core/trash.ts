// What the trash holds: deleted records of any kind, until their time is over.
import type { DataType } from './change'
import { type DateTime, toDate, toDateTimeString } from './date'
import { fieldsOf, type Id, idOf, lookUp, textOf, toNumber } from './value'

export interface TrashItem {
  /** The entry's own, not the record's. */
  id: Id
  dataType: number
  dataTitle: string
  deletedAt: DateTime
  expiresAt: DateTime
}

interface TrashType {
  label: string
  /** Of its picture (`getFeatureIcon`). */
  icon: string
  /** The kind, where devices keep its records. */
  kind?: DataType
}
export const TRASH_DATA_TYPES: Readonly<Record<string, TrashType>> = {
  1: { label: '事项', icon: 'todo', kind: 'task' },
  2: { label: '备忘录', icon: 'memo', kind: 'memo' },
  3: { label: '纪念日', icon: 'countdown', kind: 'countdown' },
  4: { label: '目标', icon: 'goal', kind: 'goal' },
  5: { label: '日记', icon: 'diary', kind: 'diary' },
  6: { label: '课程表', icon: 'schedule', kind: 'schedule' },
  7: { label: '记账', icon: 'account', kind: 'account' },
  8: { label: '生理期', icon: 'period', kind: 'period' },
  9: { label: '设置', icon: 'settings' },
}
export const trashType = (code: number): TrashType =>
  lookUp(TRASH_DATA_TYPES, code) ?? { label: '未知类型', icon: 'todo' }

export function normalizeTrashItem(value: unknown): TrashItem {
  const record = fieldsOf(value)
  return {
    id: idOf(record.id),
    dataType: toNumber(record.dataType),
    dataTitle: textOf(record.dataTitle),
    deletedAt: toDateTimeString(record.deletedAt),
    expiresAt: toDateTimeString(record.expiresAt),
  }
}

const msPerDay = 86_400_000
/** Whole days of 24 hours. */
const daysFrom = (from: number, to: number) => Math.trunc((to - from) / msPerDay)
const timeOf = (moment: DateTime) => toDate(moment).getTime()

/** "昨天删除"; `now` in milliseconds. */
export function deletedText({ deletedAt }: TrashItem, now: number) {
  if (!deletedAt) return ''
  const days = daysFrom(timeOf(deletedAt), now)
  if (days >= 7) return deletedAt.slice(0, 10)
  return days < 1 ? '今天删除' : days === 1 ? '昨天删除' : `${days} 天前删除`
}
export const daysKept = ({ expiresAt }: TrashItem, now: number) =>
  expiresAt ? Math.max(0, daysFrom(now, timeOf(expiresAt))) : 30

/** By kind, in the order of their codes. */
export function groupTrash(items: readonly TrashItem[]) {
  const codes = [...new Set(items.map(({ dataType }) => dataType))].sort((a, b) => a - b)
  return codes.map(code => ({ code, items: items.filter(({ dataType }) => dataType === code) }))
}
