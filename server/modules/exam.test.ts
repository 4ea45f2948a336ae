/*
 * Checks the exam routes: how day and time are kept, which exams each list finds, and how an exam
 * and its course stay tied through changes on either side.
 */
import { expect, test } from 'vitest'
import { buildExamPayload, type Exam, normalizeExam } from '#core/exam'
import { startServer } from '../testing'

/**
 * Noon on 10 January in Shanghai, so "today" below is 2027-01-10.
 */
const { person } = await startServer({ clock: () => Date.UTC(2027, 0, 10, 4) })

test('an exam keeps its time beside its day, and is found by day, type and course', async () => {
  const user = await person()
  const add = async (exam: object) =>
    (await user<number>('POST /tallora/exam/create', buildExamPayload({ title: '考试', ...exam }))).data
  const read = async (route: string) => (await user<Exam[]>(`GET /tallora/exam/${route}`)).data.map(({ id }) => id)
  const today = await add({ examDate: '2027-01-10', examTime: '14:00', courseName: '高数', hasReminder: true })
  const later = await add({ examDate: '2027-02-01', examType: 'final' })
  // It wants a reminder but its day is over, so it must be missing from need-reminder.
  const past = await add({ examDate: '2027-01-09', hasReminder: true })
  // The course is made after the exam that names it, and the list by course must find that exam
  // all the same.
  const { data: course } = await user<number>('POST /tallora/schedule/create', { courseName: '高数' })

  const detail = normalizeExam((await user(`GET /tallora/exam/detail?id=${today}`)).data)
  expect(detail).toMatchObject({ examDate: '2027-01-10', examTime: '14:00', score: null, totalScore: 100 })
  expect(await read('upcoming')).toEqual([today, later])
  expect(await read('need-reminder')).toEqual([today])
  expect(await read('list-by-type?examType=final')).toEqual([later])
  expect(await read(`list-by-course?scheduleId=${course}`)).toEqual([today])
  // Both ends of the range count, and the earlier day comes first although it was added last.
  expect(await read('list-by-date-range?startDate=2027-01-09&endDate=2027-01-10')).toEqual([past, today])

  // An empty time clears the stored one to null, while the course name, which isn't sent, stays.
  await user('PUT /tallora/exam/update', { id: today, examTime: '' })
  expect((await user(`GET /tallora/exam/detail?id=${today}`)).data).toMatchObject({
    examTime: null,
    courseName: '高数',
  })
  expect((await user('POST /tallora/exam/create', { title: '没有日子' })).msg).toBe('请填写考试日期')
})

test('an exam follows the name of its course, whichever app has told it by that alone', async () => {
  const user = await person()
  const [maths, art] = await Promise.all(
    ['高数', '美术'].map(async courseName => (await user('POST /tallora/schedule/create', { courseName })).data),
  )
  const exam = { title: '考试', examDate: '2027-01-10', courseName: '高数' }
  const { data: id } = await user('POST /tallora/exam/create', exam)
  const read = async () => (await user(`GET /tallora/exam/detail?id=${id}`)).data
  // Only the course is written here; the exam must show the new name when it is read next.
  await user('PUT /tallora/schedule/update', { id: maths, courseName: '高等数学' })
  expect(await read()).toMatchObject({ courseId: maths, courseName: '高等数学' })
  // A name alone moves the exam to the other course, id included.
  await user('PUT /tallora/exam/update', { id, courseName: '美术' })
  expect(await read()).toMatchObject({ courseId: art, courseName: '美术' })
  // No course has this name: the exam loses its id but keeps the name as text.
  await user('PUT /tallora/exam/update', { id, courseName: '书法' })
  expect(await read()).toMatchObject({ courseId: null, courseName: '书法' })
})
