/*
 * Brings course records into one shape and turns them back into what is sent. `normalizeCourse`
 * fills every pair of twin fields with the same value, so readers may use either name.
 * `buildCoursePayload` takes a draft in which perhaps just one of the two is set, and sends a
 * single name for each.
 */
import { minutesBetween, type Time, toTimeString } from './date'
import { text, time, whole, within } from './fields'
import { limited, limitTexts, takes, usualTexts } from './limits'
import { cleaned, type Draft, fieldsOf, type Id, idField, idOf, textOf, toNumber } from './value'

/** A course returns every week on its weekday; most fields go under a server name and a page name. */
export interface Course {
  id: Id
  courseName: string
  name: string
  title: string
  teacher: string
  classroom: string
  location: string
  /** 1 Monday to 7 Sunday. */
  weekDay: number
  dayOfWeek: number
  startTime: Time
  endTime: Time
  color: string
  remark: string
  note: string
  sortOrder: number
}

/**
 * Put in when a course is sent; `normalizeCourse` leaves a missing colour empty, so pages that
 * show one must cope with ''.
 */
export const defaultColor = '#3B82F6'

/**
 * Names and lengths stand here once, and `courseFields` below takes its limits from them.
 */
export const courseTexts = limitTexts('schedule', {
  courseName: { name: '课程名', longest: 200 },
  teacher: { name: '教师姓名', longest: 100 },
  classroom: { name: '教室', longest: 100 },
  remark: usualTexts.remark,
})

export const courseFields = takes('schedule', {
  courseName: limited(courseTexts.courseName).required,
  teacher: limited(courseTexts.teacher),
  classroom: limited(courseTexts.classroom),
  weekDay: within(1, 7).named('星期'),
  startTime: time.named('开始时间'),
  endTime: time.named('结束时间'),
  color: text(20).named('颜色').chosen,
  remark: limited(courseTexts.remark),
  sortOrder: whole,
})

export function normalizeCourse(value?: unknown): Course {
  const record = fieldsOf(value)
  // `||` passes over empty texts too: { courseName: '', title: 'A' } gives 'A' under all three
  // names.
  const name = textOf(record.courseName || record.name || record.title)
  const classroom = textOf(record.classroom || record.location)
  // `??` moves on to `dayOfWeek` just for null or undefined, so a `weekDay` of 0 is kept and not
  // replaced.
  const weekDay = toNumber(record.weekDay ?? record.dayOfWeek, 1)
  const remark = textOf(record.remark || record.note)
  return cleaned(record, {
    id: idOf(record.id),
    courseName: name,
    name,
    title: name,
    teacher: textOf(record.teacher),
    classroom,
    location: classroom,
    weekDay,
    dayOfWeek: weekDay,
    startTime: toTimeString(record.startTime),
    endTime: toTimeString(record.endTime),
    color: textOf(record.color),
    remark,
    note: remark,
    sortOrder: toNumber(record.sortOrder),
  })
}

export const courseColors = [
  '#EF4444',
  '#F59E0B',
  '#10B981',
  defaultColor,
  '#8B5CF6',
  '#EC4899',
  '#06B6D4',
  '#6366F1',
] as const

/** Times travel with seconds. */
export function buildCoursePayload(course: Draft<Course>) {
  // Of twin fields the server's name wins, so a page that edits `name` while an old `courseName`
  // is still filled sends the old one.
  return {
    ...idField(course),
    courseName: textOf(course.courseName || course.name || course.title),
    teacher: textOf(course.teacher),
    classroom: textOf(course.classroom || course.location),
    weekDay: toNumber(course.weekDay ?? course.dayOfWeek, 1),
    startTime: toTimeString(course.startTime, true),
    endTime: toTimeString(course.endTime, true),
    color: textOf(course.color) || defaultColor,
    remark: textOf(course.remark || course.note),
    sortOrder: toNumber(course.sortOrder),
  }
}

/** Whether a lesson of this day begins now or within so many minutes. */
export function startsWithin(minutes: number, { startTime }: Course, now: Time) {
  // Minutes on the clock of a single day: negative once the lesson has begun, and NaN without a
  // start, which fails both comparisons below. The weekday is not looked at, so callers pass
  // courses of the day in question.
  const wait = minutesBetween(now, startTime)
  return wait >= 0 && wait <= minutes
}
