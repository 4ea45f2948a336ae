/*
 * Checks that timeFormat takes milliseconds and texts, fills in midnight for a bare date and
 * answers null with an empty text.
 */
import { expect, test } from 'vitest'
import { helper } from '.'

test.each([
  [new Date(2026, 0, 31, 9, 5, 7).getTime(), '2026-01-31 09:05:07'],
  ['2026-01-31T18:30:00', '2026-01-31 18:30:00'],
  ['2026-01-31', '2026-01-31 00:00:00'],
  [null, ''],
])('%s reads %s', (value, text) => expect(helper.timeFormat(value, 'yyyy-mm-dd hh:MM:ss')).toBe(text))
