/*
 * Feeds digitsOf whole numbers and single keys, with each result going back in, and shows that a
 * six-digit code keeps its 86.
 */
import { expect, test } from 'vitest'
import { digitsOf } from './form-rules'

test('a number is taken as people and browsers write it, also one key after another', () => {
  for (const number of ['+86 138 0013 8000', '0086 13800138000', '138-0013-8000', '138001380009'])
    for (const typed of [[number], [...number]])
      expect(typed.reduce((kept, more) => digitsOf(kept + more, 11), '')).toBe('13800138000')
  expect(digitsOf('861 234', 6)).toBe('861234') // a code
})
