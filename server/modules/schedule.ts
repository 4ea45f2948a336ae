import { courseTexts } from '#core/course'
import { lessonReminders } from '#core/reminder'
import { limited, text, time, whole, within } from '../fields'
import { makersFamilies, memberName } from '../groups'
import { records } from '../records'
import { reminds } from '../reminders'
import { routes } from '../routes'

const { courseName, teacher, classroom, remark } = courseTexts

/** Courses return every week. */
export const courses = records(
  'schedule',
  {
    courseName: limited(courseName).required,
    teacher: limited(teacher),
    classroom: limited(classroom),
    weekDay: within(1, 7).named('星期'),
    startTime: time.named('开始时间'),
    endTime: time.named('结束时间'),
    color: text(20).named('颜色'),
    remark: limited(remark),
    sortOrder: whole,
  },
  {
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
  },
)

reminds('COURSE', (user, { until }, { reminderAdvance }) =>
  lessonReminders(courses.find(user), until.slice(0, 10), reminderAdvance),
)

export default routes('/tallora/schedule', courses.crud, {
  'GET /week': { run: ({ user }) => courses.each(user) },
})
