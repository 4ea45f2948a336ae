import { expect, test } from 'vitest'
import { digitsOf } from './form-rules'

test('a number is taken as browsers fill it in', () => {
  const typed = ['+86 138 0013 8000', '138-0013-8000', '138001380009', '8613']
  expect(typed.map(text => digitsOf(text, 11))).toEqual(['13800138000', '13800138000', '13800138000', '8613'])
})
