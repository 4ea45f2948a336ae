// What the trash holds: deleted records of any kind, until their time is over.
import type { DataType } from './change'
import { type DateTime, type Day, daysBetween, toDate, toDateTimeString } from './date'
import { fieldsOf, groupBy, type Id, idOf, lookUp, textOf, toNumber } from './value'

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

/** "昨天删除", by the calendar. */
export function deletedText({ deletedAt }: TrashItem, today: Day) {
  if (!deletedAt) return ''
  const day = deletedAt.slice(0, 10)
  const days = daysBetween(day, today)
  if (days >= 7) return day
  return days < 1 ? '今天删除' : days === 1 ? '昨天删除' : `${days} 天前删除`
}
/** Whole days of 24 hours; `now` in milliseconds. */
export const daysKept = ({ expiresAt }: TrashItem, now: number) =>
  expiresAt ? Math.max(0, Math.trunc((toDate(expiresAt).getTime() - now) / 86_400_000)) : 30

/** By kind, in the order of their codes. */
export const groupTrash = (items: readonly TrashItem[]) =>
  groupBy(items, ({ dataType }) => dataType)
    .map(([code, items]) => ({ code, items }))
    .sort((a, b) => a.code - b.code)
