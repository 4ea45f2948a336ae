/*
 * Gives a course one spreadsheet row; weekDay counts from 1, so 1 reads 周一 and 7 reads 周日.
 */
import type { Course } from '../course'
import type { Exported } from '../export'

export default {
  row: course => ({
    课程: course.courseName,
    星期: `周${'一二三四五六日'.charAt(course.weekDay - 1)}`,
    开始时间: course.startTime,
    结束时间: course.endTime,
    教师: course.teacher,
    教室: course.classroom,
    备注: course.remark,
  }),
} satisfies Exported<Course>
