/*
 * Builds answers of up to 12,000 records and expects them back whole, whether parsed at once or in
 * pieces.
 */
import { expect, test } from 'vitest'
import { readAnswer } from './answer'

test.each([0, 1, 2, 100, 101, 102, 12_000])('an answer of %i records is read as it was sent', async count => {
  const data = Array.from({ length: count }, (_, id) => ({ id, text: `一行,\n两行]}` }))
  const rows = data.map(row => JSON.stringify(row)).join(',\n')
  const text = `{"code":0,"msg":"","version":7,"data":[${rows}]}`
  const each: unknown[] = []
  const answer = await readAnswer(new Response(text), record => each.push(record))
  expect(answer).toEqual({ code: 0, msg: '', version: 7, data })
  // A short answer is parsed in one go, without a call of `each`.
  if (count > 10_000) expect(each).toEqual(data)
})
