/*
 * Exams pass through `normalizeExam` and are then checked for their wording, their tab and their
 * order; the last test covers what is sent for saving. The day is fixed, so the results don't hang
 * on the clock.
 */
import { expect, test } from 'vitest'
import { buildExamPayload, examDayInWords, examsAhead, examsUnder, normalizeExam } from './exam'

const today = '2027-01-10'
const exam = (examDate: string, more = {}) => normalizeExam({ title: examDate, examDate, ...more })

test.each([
  ['2027-01-10', {}, '今天考试', 'upcoming'],
  ['2027-01-11', {}, '明天考试', 'upcoming'],
  ['2027-01-15', {}, '还有 5 天', 'upcoming'],
  ['2027-01-09', {}, '昨天考试', 'overdue'],
  ['2027-01-07', {}, '逾期 3 天', 'overdue'],
  ['2027-01-07', { status: 1 }, '3天前考试', 'completed'],
  ['2027-01-12', { status: 1 }, '2天后考试', 'completed'],
])('an exam on %s %j reads "%s" and is %s', (examDate, more, words, filter) => {
  const one = exam(examDate, { examTime: '08:00', ...more })
  // One day to either side is told in day words, so yesterday's exam reads "昨天考试" though it is
  // overdue. A completed one is told so at any distance.
  expect(examDayInWords(one, today)).toBe(words)
  // All three tabs are tried, so a row also fails when an exam stands under two of them.
  const tabs = (['upcoming', 'overdue', 'completed'] as const).filter(tab => examsUnder(tab, [one], today).length)
  expect(tabs).toEqual([filter])
})

test('the next exam stands first, whatever has passed unmarked', () => {
  const past = ['2027-01-01', '2027-01-02', '2027-01-03'].map(day => exam(day))
  const evening = exam(today, { title: '晚', examTime: '19:00:00' })
  const noon = exam(today, { title: '午', examTime: '12:00' })
  const ahead = examsAhead([...past, exam('2027-02-01'), evening, noon], today)
  expect(ahead.map(({ title, examTime }) => title + examTime)).toEqual(['午12:00', '晚19:00', '2027-02-01'])
})

test('a day and a time go out apart, with what nobody has told yet', () => {
  // `date` stands in for `examDate` and loses its clock time; the time comes from `examTime`
  // alone.
  expect(buildExamPayload({ title: ' 期末 ', date: '2027-01-10 14:00:00', examTime: '14:00' })).toEqual({
    title: '期末',
    examDate: '2027-01-10',
    examTime: '14:00',
    examType: 'midterm',
    courseId: null,
    courseName: '',
    location: '',
    seatNumber: '',
    notes: '',
    hasReminder: false,
    reminderMinutes: 60,
    status: 0,
    score: null,
    totalScore: 100,
  })
})
