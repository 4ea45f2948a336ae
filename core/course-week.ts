// The timetable of a week: its days, and where the cards of a day stand. Lengths are in rpx.
import type { Course } from './course'
import { addDays, type Day, minutesBetween, mondayOf, type Time, weekdayOf } from './date'
import { shortDate, weekdayTitles } from './month'
import { compareTexts } from './value'

type Times = Pick<Course, 'startTime' | 'endTime'>

export const hourHeight = 120
const firstHour = 8
const lastHour = 22

/** "周三"; '' for what is no day of the week. */
export const weekdayName = (weekDay: number) => weekdayTitles()[weekDay % 7] ?? ''

/** "08:00-09:40"; of a course that lacks one of them, the other. */
export const hoursText = ({ startTime, endTime }: Times, by = '-') => [startTime, endTime].filter(Boolean).join(by)

/** "周三 08:00-09:40" */
export const courseTime = (course: Course) => `${weekdayName(course.weekDay) || '未排课'} ${hoursText(course)}`

/** To choose from. */
export const weekDays = () => [1, 2, 3, 4, 5, 6, 7].map(value => ({ value, text: weekdayName(value) }))

export interface WeekDay {
  day: Day
  /** 1 Monday to 7 Sunday. */
  weekDay: number
  label: string
  /** "1/31" */
  date: string
}

/** From Monday to Sunday. */
export const weekOf = (today: Day): WeekDay[] =>
  weekDays().map(({ value, text }) => {
    const day = addDays(mondayOf(today), value - 1)
    return { day, weekDay: value, label: text, date: shortDate(day) }
  })

export const coursesOn = <C extends Course>(courses: readonly C[], day: Day): C[] =>
  courses.filter(({ weekDay }) => weekDay === weekdayOf(day)).sort((a, b) => compareTexts(a.startTime, b.startTime))

const minutesOf = (time: Time) => minutesBetween('00:00', time)
const lengthOf = (minutes: number) => (minutes * hourHeight) / 60

export interface Place {
  /** Below 08:00; courses before that have a negative one. */
  top: number
  height: number
}

export function placeOfCourse({ startTime, endTime }: Times): Place {
  const top = startTime ? lengthOf(minutesOf(startTime) - firstHour * 60) : 0
  const height = startTime && endTime ? lengthOf(Math.max(45, minutesBetween(startTime, endTime))) : 96
  return { top, height }
}

/** What has no time of day is stacked, clear of the day's first words. */
export const placeInStack = (place: number, courseCount: number): Place => {
  return { top: 100 + 18 * courseCount + 84 * place, height: 72 }
}

/** What would cover one another shares the width: each keeps its place and height, and can be read. */
export function sideBySide<Block extends { top: number; bottom: number }>(blocks: readonly Block[]) {
  const groups: { bottoms: number[]; blocks: (Block & { lane: number })[] }[] = []
  for (const block of [...blocks].sort((a, b) => a.top - b.top)) {
    const last = groups.at(-1)
    const group = last?.bottoms.some(bottom => bottom > block.top) ? last : { bottoms: [], blocks: [] }
    if (group !== last) groups.push(group)
    const free = group.bottoms.findIndex(bottom => bottom <= block.top)
    const lane = free < 0 ? group.bottoms.length : free
    group.bottoms[lane] = block.bottom
    group.blocks.push({ ...block, lane })
  }
  return groups.flatMap(({ bottoms, blocks }) => blocks.map(block => ({ ...block, lanes: bottoms.length })))
}

/** The hours beside the grid: more than the usual ones where a course begins earlier or ends later. */
export function hoursFor(courses: readonly Times[]) {
  const starts = courses
    .filter(({ startTime }) => startTime)
    .map(({ startTime }) => Math.floor(minutesOf(startTime) / 60))
  const ends = courses.filter(({ endTime }) => endTime).map(({ endTime }) => Math.ceil(minutesOf(endTime) / 60) - 1)
  const first = Math.min(firstHour, ...starts)
  const last = Math.max(lastHour, ...ends)
  return {
    above: (firstHour - first) * hourHeight,
    hours: Array.from({ length: last - first + 1 }, (_, i) => first + i),
  }
}
