/*
 * Fills empty forms in part and checks which complaint faultOf finds first, or that it finds none.
 */
import { expect, test } from 'vitest'
import type { Form, WayName } from './ways'
import { emptyForm, faultOf, ways } from './ways'

const mobile = '13800138000'
// 12800138000 has eleven digits and is still refused. Registering passes without a nickname, since
// that field has no check, and abc is one character short of four.
test.each<[WayName, Partial<Form>, string | undefined]>([
  ['sms', { mobile: '1380013800', code: '123456' }, '请输入正确的手机号'],
  ['sms', { mobile: '12800138000', code: '123456' }, '请输入正确的手机号'],
  ['sms', { mobile, code: '12345' }, '请输入 6 位验证码'],
  ['sms', { mobile, code: '123456' }, undefined],
  ['password', { mobile }, '请输入密码'],
  ['register', { mobile, password: 'abc' }, '请输入 4-16 位密码'],
  ['register', { mobile, password: 'abcd' }, undefined],
])('%s with %o: %s', (way, typed, complaint) =>
  expect(faultOf(ways[way], { ...emptyForm(), ...typed })?.complaint).toBe(complaint),
)
