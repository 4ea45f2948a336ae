// Earlier versions of records, as they were before an edit.
import type { Replaced } from './change'
import { type Day, dayInWords, toDate, toDateString, toTimeString } from './date'
import { calledAs, syncedKinds } from './kinds'
import { hasTexts, textLimitsOf } from './limits'
import { weekdayName } from './month'
import { type Fields, groupBy, type Id, idOf, listOf, lookUp, parseJson, parseList, sameId, textOf } from './value'

/** Versions are kept for so many days, and so many of a record. */
const limits = { days: 30, most: 100 }

/** The lists whose records hold texts: a kind in use says what in it is a text. */
export const versionedTypes = () => Object.keys(syncedKinds).filter(type => hasTexts(syncedKinds[type]!))

const reasonNames: Readonly<Record<string, string>> = {
  manual: '手动创建',
  before_sync: '同步前',
  before_delete: '删除前',
  before_edit: '编辑前',
  auto: '自动创建',
  conflict: '冲突解决',
}
export function versionTypeName(type: string) {
  const { label, title = label } = calledAs(lookUp(syncedKinds, type) ?? type)
  return title
}
export const versionReasonName = (reason: string) => lookUp(reasonNames, reason) ?? reason

export interface VersionRecord {
  id: string
  /** What the list of its kind is called. */
  dataType: string
  dataId: Id
  /** Counts the versions of its record; 0 for one that has no place among them. */
  version: number
  snapshotData: Fields
  /** ISO text. */
  createdAt: string
  snapshotReason: string
  deviceId: string
  /** What its texts are called, where the device doesn't know the kind. */
  names?: Readonly<Record<string, string>>
}

/** The texts of a record that gave way to newer ones unread, as versions; what was written together is one. */
export function replacedVersions(dataType: string, record: Fields): VersionRecord[] {
  const texts = listOf(record.replaced) as Replaced[]
  return groupBy(texts, ({ at, deviceId }) => `${at}_${deviceId}`).map(([key, [first, ...others]]) => ({
    id: `replaced_${record.id}_${key}`,
    dataType,
    dataId: idOf(record.id),
    version: 0,
    snapshotData: Object.fromEntries([first!, ...others].map(({ field, text }) => [field, text])),
    createdAt: new Date(first!.at).toISOString(),
    snapshotReason: 'conflict',
    deviceId: first!.deviceId,
  }))
}

const isOfOne = (a: VersionRecord, b: Pick<VersionRecord, 'dataType' | 'dataId'>) =>
  a.dataType === b.dataType && sameId(a.dataId, b.dataId)

/** A new version goes before the others, the newest first; those whose time is over leave. */
export function withVersion(
  list: readonly VersionRecord[],
  added: Omit<VersionRecord, 'version'>,
  { days, most } = limits,
): VersionRecord[] {
  const oldest = toDate(added.createdAt)
  oldest.setDate(oldest.getDate() - days)
  const before = list.filter(each => isOfOne(each, added))
  const crowded = new Set(before.slice(most - 1))
  const kept = list.filter(each => !crowded.has(each) && Date.parse(each.createdAt) > oldest.getTime())
  return [{ ...added, version: (before[0]?.version ?? 0) + 1 }, ...kept]
}

/** The texts in several things that are kept as one: an automation rule's actions, say. */
function textsIn(value: unknown): string[] {
  if (typeof value !== 'object') return textOf(value) ? [textOf(value)] : []
  return Object.entries({ ...value }).flatMap(([name, inner]) => (['id', 'type'].includes(name) ? [] : textsIn(inner)))
}

/** The texts of the record, field by field. */
export function versionTexts({ dataType, snapshotData, names }: VersionRecord) {
  const known = Object.entries(textLimitsOf(syncedKinds[dataType] ?? '')).map(([field, { name }]) => [field, name])
  return Object.entries<string>(names ?? Object.fromEntries(known))
    .filter(([field]) => field !== 'categoryName' && field in snapshotData) // which follows from an id
    .map(([field, name]) => {
      const value = snapshotData[field]
      const held = names && parseJson(value)
      if (held && typeof held === 'object') return { field, name, value, text: textsIn(held).join('\n') }
      return { field, name, value, text: Array.isArray(value) ? parseList(value).join('、') : textOf(value) }
    })
}

/** Ticks, pins, places in a list and check-ins are no edits. */
const noEdits = new Set([
  ...['id', 'status', 'completed', 'isPinned', 'sortOrder'],
  ...['currentValue', 'currentCount', 'current', 'progress', 'checkinRecords'],
])
const followsFromId = ['category', 'categoryName']
/**
 * What brings the record back as it was. One that was ticked off since has gone on, to the next of its series say: of it
 * only the texts come back.
 */
export function versionFields(version: VersionRecord, now: Fields): Fields {
  const { snapshotData: then } = version
  if ('status' in now && now.status !== then.status)
    return Object.fromEntries(versionTexts(version).map(({ field, value }) => [field, value]))
  const isWritten = (name: string) => !noEdits.has(name) && !(then.categoryId && followsFromId.includes(name))
  return Object.fromEntries(Object.entries(then).filter(([name]) => isWritten(name)))
}

/** What there is to read in it, without a title that is only the beginning of the text. */
export function versionWords(version: VersionRecord) {
  const texts = versionTexts(version).filter(({ text }) => text)
  return texts.filter(({ text }, i) => !texts.slice(i + 1).some(later => later.text.startsWith(text)))
}

/** "昨天 21:30", "星期五 08:00", "2027-01-31 12:00". */
export function versionTime(createdAt: string, today: Day) {
  const at = toDate(createdAt)
  const day = toDateString(at)
  const far = (days: number) => {
    if (Math.abs(days) < 2) return
    return days > -7 ? weekdayName(day) : day
  }
  return day && `${dayInWords(day, today, far)} ${toTimeString(at)}`
}
