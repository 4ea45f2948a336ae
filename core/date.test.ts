/*
 * Checks the wording on both sides of each limit, across the end of a 28-day February.
 */
import { expect, test } from 'vitest'
import { dayInWords, weeksAgo } from './date'

const today = '2027-03-01'
/**
 * Says nothing for day 7, so the usual wording stands there; the date begins beyond it.
 */
const asDate = (days: number) => (days < -7 ? '2027-02-01' : '')

test.each([
  ['2027-03-01', undefined, '今天'],
  ['2027-02-28', weeksAgo, '昨天'],
  ['2027-03-02', undefined, '明天'],
  ['2027-03-11', undefined, '10天后'],
  ['2027-02-23', weeksAgo, '6天前'],
  ['2027-02-22', weeksAgo, '1周前'],
  ['2027-01-30', weeksAgo, '1月前'],
  ['2027-02-22', asDate, '7天前'],
  ['2027-02-01', asDate, '2027-02-01'],
  ['', weeksAgo, ''],
])('%s is said as people say it', (day, far, words) => expect(dayInWords(day, today, far)).toBe(words))
