import { type Day, toDateString } from './date'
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

export function normalizeSemester(value?: unknown): Semester {
  const record = fieldsOf(value)
  const name = textOf(record.name || record.semesterName)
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
  }
}
