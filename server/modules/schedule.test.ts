/*
 * Takes one course through its life: created from a form, read, updated, refused a bad weekday,
 * and deleted into the trash. The form's names differ from the server's, so the core helpers
 * translate in both directions, and the test covers them along with the routes.
 */
import { expect, test } from 'vitest'
import { buildCoursePayload, normalizeCourse } from '#core/course'
import { startServer } from '../testing'

const { person } = await startServer()

test('a course comes back as it was sent, on its weekday, and from the trash', async () => {
  const user = await person()
  const form = {
    name: '高等数学',
    teacher: '李老师',
    location: '3-201',
    dayOfWeek: 7,
    startTime: '08:00',
    note: '带书',
  }
  const { data: id } = await user<number>('POST /tallora/schedule/create', buildCoursePayload(form))
  const course = normalizeCourse((await user(`GET /tallora/schedule/detail?id=${id}`)).data)
  // The form had no end time and no colour; they come back as empty text and the default colour.
  expect(course).toMatchObject({ ...form, endTime: '', color: '#3B82F6' })
  await user('PUT /tallora/schedule/update', buildCoursePayload({ ...course, endTime: '09:40' }))
  const { data: week } = await user<unknown[]>('GET /tallora/schedule/week')
  expect(week.map(normalizeCourse)).toMatchObject([{ ...form, endTime: '09:40' }])

  // Weekdays run up to 7, which the form uses, and 0 is refused.
  const refused = await user('PUT /tallora/schedule/update', { id, weekDay: 0 })
  expect(refused.msg).toBe('星期不正确')
  await user(`DELETE /tallora/schedule/delete?id=${id}`)
  expect((await user('GET /tallora/trash')).data).toMatchObject([{ dataType: 6, dataTitle: '高等数学' }])
})
