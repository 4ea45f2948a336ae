import { expect, test } from 'vitest'
import { readFen } from './money'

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
test.each(typed)('"%s" yuan are %s fen', (text, fen) => expect(readFen(text)).toBe(fen))
