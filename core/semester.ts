/*
 * Brings semester records into one shape, turns drafts into what is sent, and tells from the dates
 * where a semester stands. Name, remark and the two switches each go by two names: reading fills
 * both with one value, sending keeps the first. Days are compared as texts, which works because
 * they are written year first; an empty one means that it isn't set.
 */
import { type Day, daysBetween, mondayOf, toDateString } from './date'
import { day, flag } from './fields'
import { limited, limitTexts, takes, usualTexts } from './limits'
import { shortDate } from './month'
import { cleaned, type Draft, fieldsOf, type Id, idField, idOf, textOf } from './value'

export interface Semester {
  id: Id
  name: string
  semesterName: string
  startDate: Day
  endDate: Day
  isCurrent: boolean
  current: boolean
  isArchived: boolean
  archived: boolean
  remark: string
  note: string
}

export const semesterTexts = limitTexts('semester', {
  name: { name: '学期名称', longest: 100 },
  remark: usualTexts.remark,
})

export const semesterFields = takes('semester', {
  name: limited(semesterTexts.name).required,
  startDate: day.named('开始日期'),
  endDate: day.named('结束日期'),
  remark: limited(semesterTexts.remark),
  isCurrent: flag,
  isArchived: flag,
})

export function normalizeSemester(value?: unknown): Semester {
  const record = fieldsOf(value)
  const name = textOf(record.name || record.semesterName)
  // `??` lets a stored false stand: isCurrent false beside current true stays false. The texts use
  // `||` instead, so that an empty one gives way to its other name.
  const isCurrent = Boolean(record.isCurrent ?? record.current)
  const isArchived = Boolean(record.isArchived ?? record.archived)
  const remark = textOf(record.remark || record.note)
  return cleaned(record, {
    id: idOf(record.id),
    name,
    semesterName: name,
    startDate: toDateString(record.startDate),
    endDate: toDateString(record.endDate),
    isCurrent,
    current: isCurrent,
    isArchived,
    archived: isArchived,
    remark,
    note: remark,
  })
}

export function buildSemesterPayload(semester: Draft<Semester>) {
  return {
    ...idField(semester),
    name: textOf(semester.name || semester.semesterName),
    startDate: toDateString(semester.startDate),
    endDate: toDateString(semester.endDate),
    remark: textOf(semester.remark || semester.note),
    isCurrent: Boolean(semester.isCurrent ?? semester.current),
    isArchived: Boolean(semester.isArchived ?? semester.archived),
  }
}

/** One at most is the current one: whether this one takes the place of the others. */
export const takesPlace = (now: { isCurrent?: unknown }, before?: { isCurrent?: unknown }) =>
  Boolean(now.isCurrent) && !before?.isCurrent

const shortDay = (day: Day) => (day ? shortDate(day) : '未设置')
/** "9/1 ~ 1/15" */
export const semesterSpan = ({ startDate, endDate }: Semester) => `${shortDay(startDate)} ~ ${shortDay(endDate)}`

/** Where a semester stands today, in a word. */
export function semesterState({ startDate, endDate }: Semester, today: Day) {
  // An empty start is never later than today, so a semester without one counts as running until
  // its end has passed.
  if (startDate > today) return '未开始'
  return endDate && endDate < today ? '已结束' : '进行中'
}

/** "第 8 周"; outside the semester no week has a number. */
export function weekTitle(semester: Semester | null, today: Day) {
  const { startDate = '', endDate = '' } = semester ?? {}
  // Both the first and the last day belong to it. Without a start there is nothing to count from;
  // without an end it goes on.
  const isOn = startDate !== '' && startDate <= today && (endDate === '' || today <= endDate)
  // Weeks turn on Mondays, not on the weekday of the start: from Wednesday 2 September 2026 the
  // count begins at 31 August, so 7 September is 7 days on and gives 7 / 7 + 1 = 2.
  return isOn ? `第 ${Math.floor(daysBetween(mondayOf(startDate), today) / 7) + 1} 周` : '本周'
}
