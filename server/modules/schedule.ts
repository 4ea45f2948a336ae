/*
 * Keeps the user's courses, shares them with families, and feeds lesson reminders from them. The
 * usual routes come from the records' own crud, and the week route simply returns all courses,
 * since none is tied to a date.
 */
import { courseFields } from '#core/course'
import { lessonReminders } from '#core/reminder'
import { makersFamilies, memberName } from '../groups'
import { records } from '../records'
import { reminds } from '../reminders'
import { routes } from '../routes'

/** Courses return every week. */
export const courses = records('schedule', courseFields, {
  offline: true,
  most: 1000,
  shared: {
    with: makersFamilies,
    maker: ['courseName', 'teacher', 'classroom', 'weekDay', 'startTime', 'endTime', 'color', 'remark', 'sortOrder'],
    shows: ['courseName', 'classroom', 'weekDay', 'startTime', 'endTime'],
    tells: memberName,
  },
  title: course => course.courseName,
  counts: { schedule: {} },
})

// Courses are looked up anew at each call, so a changed one needs no reminder of its own to be
// rewritten. The end of the span is cut to its day.
reminds('COURSE', (user, { until }, { reminderAdvance }) =>
  lessonReminders(courses.find(user), until.slice(0, 10), reminderAdvance),
)

export default routes('/tallora/schedule', courses.crud, {
  'GET /week': { run: ({ user }) => courses.each(user) },
})
