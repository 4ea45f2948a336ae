/*
 * Stores exams, ties them to courses, and lists them by day, type or course. `derive` keeps
 * courseId in step with the name as records are written, and open exams that want a reminder feed
 * the reminders.
 */
import { examFields, examStatus } from '#core/exam'
import { examReminders } from '#core/reminder'
import { sql } from '../database'
import { day, id } from '../fields'
import { records } from '../records'
import { reminds } from '../reminders'
import { routes } from '../routes'
import { courses } from './schedule'

const { examType } = examFields

/**
 * The step ties stored exams to a course of the same owner and name. Where several share the name
 * it takes the lowest id, the same choice that `derive` makes.
 */
const exams = records('exam', examFields, {
  offline: true,
  most: 1000,
  steps: [
    db =>
      db.run(sql`UPDATE exam SET courseId = (SELECT min(id) FROM schedule
        WHERE schedule.owner = exam.owner AND schedule.courseName = exam.courseName)`),
  ],
  /** Who tells a course by its name means the one that is called so. */
  derive(user, { courseId, courseName }, before) {
    // An id that changes is taken as it is, and an unchanged name needs no search. Only a new name
    // beside an unchanged id goes on.
    if (courseId !== (before?.courseId ?? null) || courseName === before?.courseName) return {}
    return { courseId: courses.find(user, { courseName }, { order: sql`id`, limit: 1 })[0]?.id ?? null }
  },
})

/**
 * The id settles the order of exams that share day and time.
 */
const nearestFirst = { order: sql`examDate, examTime, id` }

reminds('EXAM', user => examReminders(exams.find(user, { hasReminder: true, status: examStatus.open })))

export default routes('/tallora/exam', exams.crud, {
  'GET /upcoming': { run: ({ user }) => exams.each(user, sql`examDate >= ${user.today}`, nearestFirst) },
  'GET /list-by-type': { query: { examType }, run: ({ user, query }) => exams.each(user, query) },
  'GET /list-by-course': {
    query: { scheduleId: id },
    // Compares names and not ids, so exams whose courseId is null are found as well.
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
