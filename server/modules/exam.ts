import { examStatus, examTexts } from '#core/exam'
import { examReminders } from '#core/reminder'
import { sql } from '../database'
import { day, flag, id, limited, number, oneOf, time, whole } from '../fields'
import { records } from '../records'
import { reminds } from '../reminders'
import { routes } from '../routes'
import { courses } from './schedule'

const { title, courseName, location, seatNumber, notes } = examTexts

const examType = oneOf('midterm', 'final', 'quiz', 'other').named('考试类型')

const exams = records(
  'exam',
  {
    title: limited(title).required,
    courseName: limited(courseName),
    examType,
    examDate: day.named('考试日期').required,
    /** Null as long as only the day is known. */
    examTime: time.named('考试时间'),
    location: limited(location),
    seatNumber: limited(seatNumber),
    notes: limited(notes),
    hasReminder: flag,
    /** How long before. */
    reminderMinutes: whole.or(60).named('提前时间'),
    status: oneOf(examStatus.open, examStatus.done).named('状态'),
    score: number.or(null).named('得分'),
    totalScore: number.or(100).named('总分'),
  },
  { offline: true, most: 1000 },
)

const nearestFirst = { order: sql`examDate, examTime, id` }

reminds('EXAM', user => examReminders(exams.find(user, { hasReminder: true, status: examStatus.open })))

export default routes('/tallora/exam', exams.crud, {
  'GET /upcoming': { run: ({ user }) => exams.each(user, sql`examDate >= ${user.today}`, nearestFirst) },
  'GET /list-by-type': { query: { examType }, run: ({ user, query }) => exams.each(user, query) },
  'GET /list-by-course': {
    query: { scheduleId: id },
    run: ({ user, query }) => exams.each(user, { courseName: courses.get(user, query.scheduleId).courseName }),
  },
  'GET /list-by-date-range': {
    query: { startDate: day.required, endDate: day.required },
    run: ({ user, query: { startDate, endDate } }) =>
      exams.each(user, sql`examDate BETWEEN ${startDate} AND ${endDate}`, nearestFirst),
  },
  'GET /need-reminder': {
    run: ({ user }) =>
      exams.each(user, sql`hasReminder AND status = ${examStatus.open} AND examDate >= ${user.today}`, nearestFirst),
  },
})
