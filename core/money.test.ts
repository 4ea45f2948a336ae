/*
 * Checks how amounts are grouped by thousands and how typed yuan become whole fen.
 */
import { expect, test } from 'vitest'
import { grouped, readFen } from './money'

/**
 * Zero is an amount, unlike empty text; a third decimal is refused, not rounded.
 */
const typed: [string, number | undefined][] = [
  ['0.29', 29],
  ['12', 1200],
  [' 1.5 ', 150],
  ['１２．５０', 1250],
  ['0', 0],
  ['', undefined],
  ['-1', undefined],
  ['1.005', undefined],
  ['1e3', undefined],
  ['12元', undefined],
]
test.each([
  [0, '0'],
  [999.5, '999.5'],
  [1234567.89, '1,234,567.89'],
  [-1000, '-1,000'],
])('%s is written %s', (amount, text) => expect(grouped(amount)).toBe(text))

test.each(typed)('"%s" yuan are %s fen', (text, fen) => expect(readFen(text)).toBe(fen))
