/*
 * Checks how a text is split, by putting marks around the parts that aren't words and joining all
 * with '|'.
 */
import { expect, test } from 'vitest'
import { numbersIn } from './numbers'

const marks = { phone: '*', number: '#' }

// In '0139123456789' the mobile number starts after the 0, and the 9 behind it is left as a
// number.
test.each([
  ['8 号楼，小王 13912345678 派送中', '8 号楼，小王 |*13912345678*| 派送中'],
  ['13912345678或13812345678', '*13912345678*|或|*13812345678*'],
  ['电话 021-61234567', '电话 |#021#|-|#61234567#'],
  ['0139123456789', '0|*13912345678*|#9#'],
  ['12912345678', '#12912345678#'],
  ['', ''],
])('%s', (text, parts) => {
  const marked = numbersIn(text).map(({ text, kind }) => (kind ? marks[kind] + text + marks[kind] : text))
  expect(marked.join('|')).toBe(parts)
})
