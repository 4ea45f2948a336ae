/*
 * Runs grounds of one colour, of a gradient and of none through inkOn, and checks the words'
 * colour and the dimming.
 */
import { expect, test } from 'vitest'
import { inkOn } from './ink'

test.each([
  ['#2563eb', false, 0],
  ['linear-gradient(135deg, #10B981 0%, #10B98199 100%)', false, 0.3],
  ['linear-gradient(135deg, #43e97b 0%, #38f9d7 100%)', true, 0],
  ['#FEF3C7', true, 0],
  ['', false, 0],
])('words on %s: dark %s, ground dimmed by %d', (background, isDark, dim) => {
  const ink = inkOn(background)
  expect(ink.isDark).toBe(isDark)
  // One digit of precision lets dim differ by less than 0.05.
  expect(ink.dim).toBeCloseTo(dim, 1)
})
