/*
 * Pins down which lengths count, with 300 as the fallback, and where texts break.
 */
import { expect, test } from 'vitest'
import { sizeOf, wrap } from './painter'

test.each([
  [400.6, 400.6],
  ['200', 200],
  ['145px', 145],
  [0, 300],
  ['auto', 300],
  [undefined, 300],
  [Number.POSITIVE_INFINITY, 300],
])('the size %s counts as %s', (value, size) => expect(sizeOf(value, 300)).toBe(size))

test.each([
  ['今天天气很好', 30, ['今天天', '气很好']],
  ['今天天气很好', 35, ['今天天', '气很好']],
  ['今天天气很好', 0, ['今天天气很好']],
  ['🍳好', 5, ['🍳', '好']],
  ['', 30, ['']],
])('%s in a width of %s', (text, width, lines) => {
  // Spreading counts code points, so '🍳' is 10 wide, not 20.
  expect(wrap(text, width, part => [...part].length * 10)).toEqual(lines)
})
