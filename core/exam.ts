/*
 * Brings loose exam records into one complete shape, turns drafts into what is sent for saving,
 * and picks and sorts exams for lists. The list functions compare days and times as texts, so they
 * need the forms that `normalizeExam` produces. Where a list depends on today, the caller passes
 * the day in; nothing here is stored or changed in place.
 */
import { addMinutes, type Day, daysUntil, type Time, toDateString, toTimeString } from './date'
import { deadlineInWords } from './deadline'
import { day, flag, id, number, oneOf, time, whole } from './fields'
import { limited, limitTexts, takes, usualTexts } from './limits'
import { cleaned, compareTexts, type Draft, fieldsOf, type Id, idField, idOf, lookUp, textOf, toNumber } from './value'

/**
 * `date`, `classroom` and `reminderEnabled` repeat `examDate`, `location` and `hasReminder`.
 * Change both of a pair: `buildExamPayload` prefers the latter three, so a change to the copy
 * alone is lost.
 */
export interface Exam {
  id: Id
  title: string
  /** Of a course that is taught several times a week, the first; '' for one that isn't in the timetable. */
  courseId: Id
  courseName: string
  examType: string
  examDate: Day
  date: Day
  /** '' as long as only the day is known. */
  examTime: Time
  location: string
  classroom: string
  seatNumber: string
  notes: string
  hasReminder: boolean
  reminderEnabled: boolean
  reminderMinutes: number
  status: number
  /**
   * Null means that there is no result yet, which is not the same as 0 points.
   */
  score: number | null
  totalScore: number
  /**
   * Taken from the record, or else worked out once when it is normalized. It doesn't follow the
   * calendar, so the lists judge by `examDate` instead.
   */
  remainingDays: number
}

/** One of which only the day is known counts as one in the morning. */
export const examReminderAt = (
  examDate: Day,
  { examTime, reminderMinutes }: { examTime: Time | null; reminderMinutes: number },
) => addMinutes(`${examDate}T${toTimeString(examTime || '09:00', true)}`, -reminderMinutes)

/**
 * Being overdue is no status: it follows from the day, so nothing has to be saved when an exam
 * passes.
 */
export const examStatus = { open: 0, done: 1 } as const

/**
 * `examFields` names these keys again, so a new type belongs in both places.
 */
export const examTypes = { midterm: '期中考试', final: '期末考试', quiz: '测验', other: '其他' } as const
export const examTypeName = (type: string) => lookUp(examTypes, type) ?? '考试'

export const examTexts = limitTexts('exam', {
  title: usualTexts.title,
  courseName: { name: '课程名', longest: 200 },
  location: { name: '考试地点', longest: 100 },
  seatNumber: { name: '座位号', longest: 50 },
  notes: { name: '备注', longest: 1000 },
})

/**
 * The defaults of 60 minutes and 100 points also stand in `normalizeExam` and `buildExamPayload`;
 * keep them equal.
 */
export const examFields = takes('exam', {
  title: limited(examTexts.title).required,
  courseId: id.or(null).tiedTo('schedule'),
  courseName: limited(examTexts.courseName),
  examType: oneOf('midterm', 'final', 'quiz', 'other').named('考试类型'),
  examDate: day.named('考试日期').required,
  /** Null as long as only the day is known. */
  examTime: time.named('考试时间'),
  location: limited(examTexts.location),
  seatNumber: limited(examTexts.seatNumber),
  notes: limited(examTexts.notes),
  hasReminder: flag,
  /** How long before. */
  reminderMinutes: whole.or(60).named('提前时间'),
  status: oneOf(examStatus.open, examStatus.done).named('状态'),
  score: number.or(null).named('得分'),
  totalScore: number.or(100).named('总分'),
})

/**
 * Without the check for empty text, a missing score could pass for a number. Null is also the
 * fallback for text that can't be read as one.
 */
const scoreOf = (value: unknown) => (textOf(value) ? toNumber(value, null) : null)

export function normalizeExam(value?: unknown): Exam {
  const record = fieldsOf(value)
  const examDate = toDateString(record.examDate || record.date)
  const location = textOf(record.location || record.classroom)
  // `??` lets a `hasReminder` of false stand even when `reminderEnabled` is true; `||` would turn
  // the reminder on again.
  const hasReminder = Boolean(record.hasReminder ?? record.reminderEnabled)
  return cleaned(record, {
    id: idOf(record.id),
    title: textOf(record.title),
    courseId: idOf(record.courseId),
    courseName: textOf(record.courseName),
    examType: textOf(record.examType) || 'midterm',
    examDate,
    date: examDate,
    examTime: toTimeString(record.examTime),
    location,
    classroom: location,
    seatNumber: textOf(record.seatNumber),
    notes: textOf(record.notes),
    hasReminder,
    reminderEnabled: hasReminder,
    reminderMinutes: toNumber(record.reminderMinutes) || 60,
    status: toNumber(record.status),
    score: scoreOf(record.score),
    totalScore: toNumber(record.totalScore ?? 100, 100),
    remainingDays: toNumber(record.remainingDays ?? daysUntil(examDate)),
  })
}

/**
 * Drafts may use other names: `course`, `note` and `description` count when the usual field is
 * empty. An empty title is left out of the result altogether, while an empty `courseId` goes out
 * as null.
 */
export function buildExamPayload(exam: Draft<Exam> & { course?: unknown; note?: unknown; description?: unknown }) {
  return {
    ...idField(exam),
    ...(textOf(exam.title) && { title: textOf(exam.title).trim() }),
    examDate: toDateString(exam.examDate || exam.date),
    examTime: toTimeString(exam.examTime),
    examType: textOf(exam.examType) || 'midterm',
    courseId: idOf(exam.courseId) || null,
    courseName: textOf(exam.courseName || exam.course),
    location: textOf(exam.location || exam.classroom),
    seatNumber: textOf(exam.seatNumber),
    notes: textOf(exam.notes || exam.note || exam.description),
    hasReminder: Boolean(exam.hasReminder ?? exam.reminderEnabled),
    reminderMinutes: toNumber(exam.reminderMinutes) || 60,
    status: toNumber(exam.status),
    score: scoreOf(exam.score),
    totalScore: toNumber(exam.totalScore ?? 100, 100),
  }
}

const isDone = ({ status }: Exam) => status === examStatus.done
/** Its day is over, and nobody has said how it went. */
export const isExamOverdue = (exam: Exam, today: Day) => !isDone(exam) && exam.examDate !== '' && exam.examDate < today
/** Still to be sat, today's included. */
const isExamAhead = (exam: Exam, today: Day) => !isDone(exam) && !isExamOverdue(exam, today)

/** The nearest first; of a day those without a time. */
export const examsByDay = <E extends Exam>(exams: readonly E[]) =>
  [...exams].sort((a, b) => compareTexts(a.examDate, b.examDate) || compareTexts(a.examTime, b.examTime))
/**
 * An exam without a day is never overdue, so it stays in this list until it is done, and its empty
 * day sorts before all dates.
 */
export const examsAhead = <E extends Exam>(exams: readonly E[], today: Day) =>
  examsByDay(exams.filter(exam => isExamAhead(exam, today)))
/**
 * Both ends are included, and completed exams too. Days written as "2027-01-10" sort as texts in
 * calendar order; an exam without a day falls out once `first` is a real day.
 */
export const examsBetween = <E extends Exam>(exams: readonly E[], first: Day, last: Day) =>
  examsByDay(exams.filter(({ examDate }) => first <= examDate && examDate <= last))
export const examsOn = (exams: readonly Exam[], day: Day) => examsBetween(exams, day, day)

/**
 * The second to fourth divide all exams among them without overlap; the last two go by type,
 * whatever the status.
 */
export type ExamFilter = 'all' | 'upcoming' | 'overdue' | 'completed' | 'midterm' | 'final'

/** What stands under a tab of the list. */
export function examsUnder<E extends Exam>(filter: ExamFilter, exams: readonly E[], today: Day): readonly E[] {
  if (filter === 'upcoming') return examsAhead(exams, today)
  if (filter === 'overdue') return examsByDay(exams.filter(exam => isExamOverdue(exam, today)))
  // Completed exams keep the order they came in, as do those under "all" and the types.
  if (filter === 'completed') return exams.filter(isDone)
  // What is left is compared with `examType`, so a new filter that isn't a type needs its own line
  // above. "all" hands back the given array itself, not a copy.
  return filter === 'all' ? exams : exams.filter(exam => exam.examType === filter)
}

/** "今天考试", "还有 5 天" */
export const examDayInWords = (exam: Exam, today: Day) =>
  exam.examDate
    ? deadlineInWords(exam.examDate, today, { event: '考试', left: '还有', isDone: isDone(exam) })
    : '未设置考试时间'
