/*
 * Checks where courses stand in a week's timetable: which days it has, how times become offsets
 * and heights, how overlapping blocks share the width, and which hours are drawn. Courses are
 * built by normalizeCourse from times and a weekday, so odd or empty input takes the same way as
 * good input.
 */
import { expect, test } from 'vitest'
import { normalizeCourse } from './course'
import { coursesOn, courseTime, hoursFor, placeInStack, placeOfCourse, sideBySide, weekOf } from './course-week'
import { dateLanguage } from './month'

const course = (startTime: string, endTime: string, weekDay = 1) => normalizeCourse({ startTime, endTime, weekDay })

test('a week runs from Monday to Sunday, over the turn of the year', () => {
  const days = weekOf('2027-01-03').map(({ label, date }) => `${label} ${date}`)
  expect([days[0], days[6], days.length]).toEqual(['周一 12/28', '周日 1/3', 7])
})

// Two units make a minute, counted from 08:00: 09:30 is 90 minutes later, so 180. Twenty minutes
// would be 40 tall but get 90, and without an end the height is 96.
test.each([
  ['09:30', '10:15', 180, 90],
  ['08:00', '09:40', 0, 200],
  ['07:10', '07:30', -100, 90],
  ['', '', 0, 96],
  ['10:00', '', 240, 96],
])('a course from %j to %j stands at %i and is %i tall', (start, end, top, height) => {
  expect(placeOfCourse(course(start, end))).toEqual({ top, height })
})

test('in English a week has English days', () => {
  const { read } = dateLanguage
  dateLanguage.read = () => 'en-US'
  const [monday] = weekOf('2027-01-03')
  // Put back before the check, so that a failing one doesn't leave the later tests in English.
  dateLanguage.read = read
  expect(monday?.label).toBe('Mon')
})

test('assignments are stacked by how many courses the day has', () => {
  expect([0, 1, 2].map(place => placeInStack(place, 3).top)).toEqual([154, 238, 322])
})

test('what would cover something else stands beside it, and takes the whole width again afterwards', () => {
  const blocks = [
    [0, 200],
    [60, 240],
    [200, 300],
    [300, 400],
  ] as const
  // The third block starts where the first ends and takes its lane, but still overlaps the second
  // until 240. The fourth only touches the third at 300, so it stands alone.
  const placed = sideBySide(blocks.map(([top, bottom]) => ({ top, bottom })))
  expect(placed.map(({ lane, lanes }) => `${lane}/${lanes}`)).toEqual(['0/2', '1/2', '0/2', '0/1'])
})

test('an early course and a late one widen the day', () => {
  expect(hoursFor([course('08:00', '22:30')])).toMatchObject({ above: 0, hours: { length: 15 } })
  const { above, hours } = hoursFor([course('06:50', '08:00'), course('22:00', '23:10')])
  expect([above, hours[0], hours.at(-1)]).toEqual([240, 6, 23])
})

test('a course on no day of the week stands on none', () => {
  // Day 9 comes round to Tuesday, while -1 counts as not scheduled.
  const courses = [course('10:00', '11:00', 7), course('', '', 7), course('08:00', '', -1), course('08:00', '09:00', 9)]
  expect(coursesOn(courses, '2027-01-03')).toEqual([courses[1], courses[0]])
  expect(courses.map(courseTime)).toEqual(['周日 10:00-11:00', '周日 ', '未排课 08:00', '周二 08:00-09:00'])
})
