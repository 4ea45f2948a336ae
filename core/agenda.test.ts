/*
 * Checks how tasks and courses become items of one list, and how that list is filtered, sorted and
 * rearranged. Raw records go through the normalizers first, so the tables start from what a server
 * or a form might give. Each day is passed in, which keeps the expected dates and the lateness
 * fixed.
 */
import { describe, expect, test } from 'vitest'
import { type AgendaView, courseToScheduleItem, moved, taskToScheduleItem, timeTextOf, visibleItems } from './agenda'
import { normalizeCourse } from './course'
import { normalizeTask } from './task'

/**
 * Its week runs from 2026-12-28 to 2027-01-03 and so spans two years, which is why days of 2026
 * are expected with their year.
 */
const today = '2027-01-01' // a Friday
const task = (record: object) => taskToScheduleItem(normalizeTask({ title: '事', ...record }), today)
const course = (record: object, day = today) => courseToScheduleItem(normalizeCourse({ name: '课', ...record }), day)

// Lateness goes by the last day, not the time: what is due at midnight today isn't late, and a
// span from 12-30 to 01-01 isn't either. Without a priority the quadrant comes from tag and date:
// 学习 gives 1 with a date and 4 without.
test.each([
  [{}, { type: 'task', date: '', time: '', timeMode: '', quadrant: 4, isOverdue: false }, ''],
  [{ dueDate: '2027-01-01 00:00:00' }, { type: 'schedule', time: '', timeMode: 'allday', quadrant: 3 }, '1月1日 全天'],
  [{ dueDate: '2027-01-01 09:30:00', priority: 2 }, { time: '09:30', timeMode: 'time', quadrant: 2 }, '1月1日 09:30'],
  [{ dueDate: '2027-01-02 09:30:00', endTime: '10:00' }, { timeMode: 'range' }, '1月2日 09:30-10:00'],
  [{ dueDate: '2027-01-01', timeMode: 'time' }, { time: '00:00', timeMode: 'time' }, '1月1日 00:00'],
  [{ dueDate: '2026-12-31 23:00:00' }, { isOverdue: true }, '2026年12月31日 23:00'],
  [{ dueDate: '2026-12-31 23:00:00', status: 2 }, { isOverdue: false, completed: true }, '2026年12月31日 23:00'],
  [{ dueDate: '2026-12-30', endDate: '2027-01-01' }, { isOverdue: false }, '2026年12月30日-1月1日 全天'],
  [{ dueDate: '2026-12-30', endDate: '2026-12-31' }, { isOverdue: true }, '2026年12月30日-2026年12月31日 全天'],
  [{ tags: '旅行,学习', dueDate: '2027-01-01' }, { category: '学习', quadrant: 1 }, '1月1日 全天'],
  [{ tags: '学习' }, { category: '学习', quadrant: 4 }, ''],
  [{ repeatType: 1 }, { type: 'repeat', repeatType: 'daily' }, ''],
  [{ repeatType: 2, repeatDays: '1,2,3,4,5' }, { repeatType: 'workdays' }, ''],
])('the task %j', (record, item, time) => {
  expect(task(record)).toMatchObject(item)
  expect(timeTextOf(task(record), today)).toBe(time)
})

// Weekdays outside 1 to 7 are pulled to the nearest end: 9 lands on Sunday 2027-01-03, 0 on Monday
// 2026-12-28.
test.each([
  [3, today, '2026-12-30'],
  [7, '2027-01-03', '2027-01-03'],
  [3, '2027-01-04', '2027-01-06'],
  [9, today, '2027-01-03'],
  [0, today, '2026-12-28'],
])('a course on weekday %i stands in the week of %s on %s', (weekDay, day, date) => {
  expect(course({ weekDay }, day)).toMatchObject({ date, quadrant: 3, category: '其他' })
})

describe('what is on screen', () => {
  // Their order here matters: sorting is stable, so items of equal quadrant or without a place of
  // their own stay as listed. The course and the first task share the id 1 and are told apart by
  // their keys.
  const items = [
    course({ id: 1, name: '数学', weekDay: 5, startTime: '08:00' }),
    task({ id: 1, title: '买菜', priority: 4 }),
    task({ id: 2, title: 'Call', dueDate: '2027-01-01 07:30:00', priority: 2 }),
    task({ id: 3, title: '跑步', dueDate: '2027-01-01', repeatType: 1, priority: 3 }),
    task({ id: 4, title: '交租', dueDate: '2026-12-30', priority: 1 }),
    task({ id: 5, title: '睡觉', dueDate: '2027-01-02', status: 2, priority: 1 }),
    task({ id: 6, title: '旧事', dueDate: '2026-12-01', status: 2, priority: 4 }),
    task({ id: 7, title: '出差', dueDate: '2026-12-31', endDate: '2027-01-02', priority: 4 }),
  ]
  const titles = (view: Partial<AgendaView>) =>
    visibleItems(items, {
      today,
      day: today,
      filter: 'all',
      search: '',
      hidesCompleted: false,
      sort: 'time',
      order: [],
      ...view,
    }).map(({ title }) => title)

  // With three keys in the order, items that aren't named get place 3 and follow the named ones.
  // 旧事 comes last by time because it was done on a past day, even after 买菜, which has no date.
  test.each<[Partial<AgendaView>, string]>([
    [{}, '交租 出差 跑步 Call 数学 睡觉 买菜 旧事'],
    [{ hidesCompleted: true, search: ' CALL ' }, 'Call'],
    [{ hidesCompleted: true }, '交租 出差 跑步 Call 数学 买菜'],
    [{ filter: 'today', day: '2027-01-02' }, '交租 出差 睡觉'],
    [{ filter: 'schedule' }, '交租 出差 Call 数学 睡觉 旧事'],
    [{ filter: 'task' }, '买菜'],
    [{ filter: 'repeat' }, '跑步'],
    [{ sort: 'importance' }, '交租 睡觉 Call 数学 跑步 买菜 旧事 出差'],
    [{ sort: 'free' }, '数学 买菜 Call 跑步 交租 睡觉 旧事 出差'],
    [{ sort: 'free', order: ['task 5', 'task 1', 'schedule 1'] }, '睡觉 买菜 数学 Call 跑步 交租 旧事 出差'],
  ])('with %j', (view, expected) => expect(titles(view)).toEqual(expected.split(' ')))
})

// The target place counts in the list without the dragged card: taking a from abcd leaves bcd, and
// place 2 there gives bcad.
test.each([
  [0, 1, 'bacd'],
  [0, 2, 'bcad'],
  [3, 1, 'adbc'],
  [1, 1, 'abcd'],
])('a card dragged from place %i to %i: %s', (from, to, expected) => {
  expect(moved([...'abcd'], from, to).join('')).toBe(expected)
})
