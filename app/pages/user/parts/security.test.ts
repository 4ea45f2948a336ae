/*
 * Checks points, tip and level for six sets of bindings, and how numbers and addresses are
 * shortened or replaced by a notice.
 */
import { expect, test } from 'vitest'
import { emailText, mobileText, securityOf } from './security'

test.each([
  ['', 0, '低', '建议绑定手机号，以便找回账号'],
  ['password', 30, '低', '建议绑定手机号，以便找回账号'],
  ['mobile email', 50, '中', '建议设置登录密码，提高账号安全性'],
  ['mobile password', 60, '中', ''],
  ['mobile password email', 80, '高', '您的账号安全设置很完善！'],
  ['mobile password email wechat', 100, '高', '您的账号安全设置很完善！'],
])('an account with "%s" has %d points', (bound, score, name, tip) => {
  // The first column is searched for each word, so an empty one means that nothing is bound.
  const [mobile, password, email, wechat] = ['mobile', 'password', 'email', 'wechat'].map(way => bound.includes(way))
  const has = { mobile: !!mobile, password: !!password, email: !!email, wechat: !!wechat }
  expect(securityOf(has)).toMatchObject({ score, tip, level: { name } })
})

test('numbers and addresses are shown in part', () => {
  // The second has exactly seven characters, which is still too short to count as a number.
  expect(['13900139001', '1390013', undefined].map(mobileText)).toEqual(['139****9001', '未绑定手机号', '未绑定手机号'])
  expect(['river@example.com', 'river', ''].map(emailText)).toEqual(['ri***@example.com', '未绑定邮箱', '未绑定邮箱'])
})
