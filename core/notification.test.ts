/*
 * Checks how the age of a notification is worded, and what a phone may show of new ones with and
 * without details.
 */
import { expect, test } from 'vitest'
import { announce, normalizeNotification, notificationTime } from './notification'

// Six days back still gives a weekday; seven days back would be a Wednesday like today, so the
// date stands there instead.
test.each([
  ['2027-02-10T11:55:00', '5分钟前'],
  ['2027-02-10T03:00:00', '9小时前'],
  ['2027-02-09T23:30:00', '昨天 23:30'],
  ['2027-02-08T08:05:00', '周一 08:05'],
  ['2027-02-04T09:00:00', '周四 09:00'],
  ['2027-02-03T09:00:00', '02-03 09:00'],
  ['2026-12-31T09:00:00', '12-31 09:00'],
  ['', ''],
])('a notification of %s, on Wednesday at noon: %s', (createTime, text) =>
  expect(notificationTime(createTime, new Date('2027-02-10T12:00'))).toBe(text),
)

test('only who may see the details is told more than the kinds', () => {
  const items = [
    { type: 'TASK', title: '交房租', content: '18:00 截止' },
    { type: 'TASK', title: '买牛奶' },
    { type: 'PERIOD', title: '生理期快到了' },
    { type: 'NEWS', title: '' },
  ].map((item, id) => normalizeNotification({ id, relatedId: 9, ...item }))
  // A tap on a single one leads to its record. For several, type and `relatedId` are empty, and
  // just the id of the first remains.
  const [one, list] = [
    { id: 0, type: 'TASK', relatedId: 9 },
    { id: 0, type: '', relatedId: '' },
  ]
  expect(announce(items.slice(0, 1), true)).toEqual({ title: '交房租', text: '18:00 截止', about: one })
  expect(announce(items.slice(0, 1), false)).toEqual({ title: '任务提醒', text: '', about: one })
  const titles = '交房租、买牛奶、生理期快到了'
  expect(announce(items.slice(0, 3), true)).toEqual({ title: '3 条新提醒', text: titles, about: list })
  // Two of the four are tasks, yet their kind is named once; the unknown type NEWS goes by the
  // general 通知.
  expect(announce(items, false)).toEqual({ title: '任务提醒、周期提醒、通知', text: '', about: list })
})

test('what was made for somebody is as old as it is, wherever his devices were', () => {
  const now = new Date(2027, 0, 31, 12)
  // `madeAt` wins over `createTime`, which would read as yesterday at 20:00.
  const { createTime } = normalizeNotification({
    createTime: '2027-01-30T20:00:00',
    madeAt: now.getTime() - 6 * 60_000,
  })
  expect(notificationTime(createTime, now)).toBe('6分钟前')
})
