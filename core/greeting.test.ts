/*
 * Tries the hours where greetings change: an end hour already has the next one.
 */
import { expect, test } from 'vitest'
import { greetingAt } from './greeting'

test('each part of the day has its greeting', () => {
  expect([0, 5, 6, 9, 12, 13, 14, 18, 21, 22].map(greetingAt).join(' ')).toBe(
    '夜深了 夜深了 早上好 上午好 中午好 中午好 下午好 晚上好 晚上好 夜深了',
  )
})
