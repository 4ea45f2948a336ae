/*
 * Turns raw records into assignments and back into what is sent, and sorts them by how urgent they
 * are. Normalizing comes first: due dates become texts of one form, with '' for none, and the
 * later functions compare these as plain texts. Tabs, overdue checks and counts share the same
 * tests for done and due, and the caller passes in the current time or day.
 */
import { addMinutes, type DateTime, type Day, toDateTimeString } from './date'
import { deadlineInWords } from './deadline'
import { dateTime, id, oneOf } from './fields'
import { limited, limitTexts, takes, usualTexts } from './limits'
import {
  cleaned,
  compareTexts,
  type Draft,
  fieldsOf,
  groupBy,
  type Id,
  idField,
  idOf,
  percentOf,
  textOf,
  toNumber,
} from './value'

export interface Assignment {
  id: Id
  /** 0 for none. */
  courseId: Id
  courseName: string
  title: string
  description: string
  /**
   * '' when none is set; it would sort before any real time, so code that compares it must rule it
   * out first.
   */
  dueDate: DateTime
  /**
   * One of assignmentStatus. What isn't done counts as pending, so a started one is treated like
   * an open one.
   */
  status: number
  createTime: DateTime
  updateTime: DateTime
}

export const assignmentStatus = { open: 0, started: 1, done: 2 } as const

export const assignmentTexts = limitTexts('assignment', {
  title: usualTexts.title,
  courseName: { name: '课程名', longest: 200 },
  description: { name: '作业描述', longest: 1000 },
})

const { open, started, done } = assignmentStatus
export const assignmentFields = takes('assignment', {
  courseId: id.tiedTo('schedule'),
  courseName: limited(assignmentTexts.courseName),
  title: limited(assignmentTexts.title).required,
  description: limited(assignmentTexts.description),
  dueDate: dateTime.named('截止日期'),
  status: oneOf(open, started, done).named('状态'),
})

/**
 * Either name of the two timestamps is accepted, createTime before createdAt. A courseId that
 * can't be used becomes 0, the group of those without a course.
 */
export function normalizeAssignment(value?: unknown): Assignment {
  const record = fieldsOf(value)
  return cleaned(record, {
    id: idOf(record.id),
    courseId: idOf(record.courseId) || 0,
    courseName: textOf(record.courseName),
    title: textOf(record.title),
    description: textOf(record.description),
    dueDate: toDateTimeString(record.dueDate),
    status: toNumber(record.status),
    createTime: toDateTimeString(record.createTime || record.createdAt),
    updateTime: toDateTimeString(record.updateTime || record.updatedAt),
  })
}

/**
 * A missing due date goes out as null, not as ''; normalizeAssignment turns it back into ''. The
 * two timestamps are left out.
 */
export function buildAssignmentPayload(assignment: Draft<Assignment>) {
  return {
    ...idField(assignment),
    courseId: idOf(assignment.courseId) || 0,
    courseName: textOf(assignment.courseName),
    title: textOf(assignment.title).trim(),
    description: textOf(assignment.description),
    dueDate: toDateTimeString(assignment.dueDate) || null,
    status: toNumber(assignment.status),
  }
}

/** A day alone lasts to its end. */
export const dueDateOf = (day: Day, time = ''): DateTime => day && `${day}T${time ? `${time}:00` : '23:59:59'}`

export const isAssignmentDone = ({ status }: Assignment) => status === assignmentStatus.done
/**
 * The check for '' keeps undated assignments from counting as overdue, since '' is less than any
 * time.
 */
const isDue = (assignment: Assignment) => !isAssignmentDone(assignment) && assignment.dueDate !== ''
export const isAssignmentOverdue = (assignment: Assignment, now: DateTime) =>
  isDue(assignment) && assignment.dueDate < now

/**
 * Texts of the form 2027-01-10T08:00:00 sort as their times do. One with a space in place of the T
 * would come before all others of its day.
 */
const byDueDate = (a: Assignment, b: Assignment) => compareTexts(a.dueDate, b.dueDate)

/** Those to be handed in, the most urgent first; overdue ones are among them. */
export const assignmentsDue = <A extends Assignment>(assignments: readonly A[]) =>
  assignments.filter(isDue).sort(byDueDate)
/**
 * Unlike assignmentsDue this keeps those that are done.
 */
export const assignmentsOn = (assignments: readonly Assignment[], day: Day) =>
  assignments.filter(({ dueDate }) => dueDate.slice(0, 10) === day).sort(byDueDate)

export type AssignmentFilter = 'all' | 'pending' | 'upcoming' | 'overdue' | 'completed'

/** What stands under a tab of the list. */
export function assignmentsUnder<A extends Assignment>(
  filter: AssignmentFilter,
  assignments: readonly A[],
  now: DateTime,
  days = 7,
): readonly A[] {
  // Only 'upcoming' uses it. From 2027-01-10T10:00:00, seven days are 10 080 minutes and end at
  // 2027-01-17T10:00:00.
  const end = addMinutes(now, days * 24 * 60)
  switch (filter) {
    case 'pending':
      return assignments.filter(assignment => !isAssignmentDone(assignment))
    case 'completed':
      return assignments.filter(isAssignmentDone)
    case 'overdue':
      // Goes through assignmentsDue, so done and undated ones are gone and the longest overdue
      // stands first.
      return assignmentsDue(assignments).filter(({ dueDate }) => dueDate < now)
    case 'upcoming':
      // Both ends belong to it: what is due exactly now is upcoming, not overdue, so no assignment
      // stands under both tabs.
      return assignmentsDue(assignments).filter(({ dueDate }) => dueDate >= now && dueDate <= end)
    default:
      // For 'all' the caller gets its own array back, not a copy, and in its own order.
      return assignments
  }
}

/**
 * Overdue ones are also among the pending, so completed and pending alone add up to the total: 3
 * with 1 done leaves 2 pending, whether or not one of them is late.
 */
export function assignmentStats(assignments: readonly Assignment[], now: DateTime) {
  const total = assignments.length
  const completed = assignments.filter(isAssignmentDone).length
  const overdue = assignmentsUnder('overdue', assignments, now).length
  return { total, completed, pending: total - completed, overdue, completionRate: percentOf(completed, total) }
}

/** By the id of their course, "0" for none. */
export const assignmentsByCourse = (assignments: readonly Assignment[]): Record<string, Assignment[]> =>
  Object.fromEntries(groupBy(assignments, ({ courseId }) => String(courseId)))

/** "今天截止", "还剩 5 天" */
export const dueInWords = (assignment: Assignment, today: Day) =>
  assignment.dueDate
    ? deadlineInWords(assignment.dueDate.slice(0, 10), today, {
        event: '截止',
        left: '还剩',
        isDone: isAssignmentDone(assignment),
      })
    : '未设置截止日期'
