/*
 * Pins month and week ranges to their first and last millisecond, with weeks beginning on Monday:
 * Sunday 1 March 2026 still belongs to the week from 23 February.
 */
import { expect, test } from 'vitest'
import { thisMonthRange, thisWeekRange } from './range'

/**
 * A text with a time but no zone is read as local time.
 */
const moment = (text: string) => new Date(`${text}`)

test.each([
  [thisMonthRange, '2026-01-31T12:00', '2026-01-01T00:00', '2026-01-31T23:59:59.999'],
  [thisMonthRange, '2026-12-01T00:00', '2026-12-01T00:00', '2026-12-31T23:59:59.999'],
  [thisWeekRange, '2026-03-01T23:59', '2026-02-23T00:00', '2026-03-01T23:59:59.999'],
  [thisWeekRange, '2026-03-02T00:00', '2026-03-02T00:00', '2026-03-08T23:59:59.999'],
])('%o at %s', (range, now, from, to) => {
  expect(range(moment(now))).toEqual([moment(from), moment(to)])
})
