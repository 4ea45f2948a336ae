// What the trash holds: deleted records of any kind, until their time is over.
import { type DateTime, type Day, daysBetween, toDate, toDateTimeString } from './date'
import { calledAs, declaredKinds, trashCodeOf } from './kinds'
import { fieldsOf, groupBy, type Id, idOf, textOf, toNumber } from './value'

export interface TrashItem {
  /** The entry's own, not the record's. */
  id: Id
  /** The kind's number or, of newer ones, its name. */
  dataType: Id
  dataTitle: string
  deletedAt: DateTime
  expiresAt: DateTime
}

/** What a code of the trash stands for, and the kind's own name. */
export const trashType = (code: Id) => {
  const kind = [...declaredKinds.keys()].find(name => trashCodeOf(name) === code)
  if (!kind && typeof code === 'number') return { kind, label: '未知类型', icon: 'todo' }
  return { kind, ...calledAs(kind ?? String(code)) }
}

export function normalizeTrashItem(value: unknown): TrashItem {
  const record = fieldsOf(value)
  return {
    id: idOf(record.id),
    dataType: idOf(record.dataType),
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

/** By kind: those with a number first, in its order. */
export const groupTrash = (items: readonly TrashItem[]) =>
  groupBy(items, ({ dataType }) => dataType)
    .map(([code, items]) => ({ code, items }))
    .sort((a, b) => toNumber(a.code, 100) - toNumber(b.code, 100))
