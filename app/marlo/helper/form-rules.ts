// What form fields for a phone number, a code and a password accept, wherever they stand.
import type { FieldRule } from 'vant'
import { isMobile } from '#core/session'

const wrongMobile = '请输入正确的手机号'

/** While someone still types, only what can't become right any more is called wrong. */
export const mobileRules: FieldRule[] = [
  { trigger: 'onSubmit', required: true, message: wrongMobile },
  { trigger: 'onChange', pattern: /^(1([3-9]\d{0,9})?)?$/, message: wrongMobile },
  { trigger: 'onBlur', validator: isMobile, message: wrongMobile, validateEmpty: false },
]
export const codeRules: FieldRule[] = [
  { trigger: ['onChange', 'onSubmit'], required: true, message: '请输入验证码' },
  { trigger: 'onBlur', pattern: /^\d{6}$/, message: '请输入 6 位验证码', validateEmpty: false },
]
export const passwordRules: FieldRule[] = [
  { trigger: ['onChange', 'onSubmit'], required: true, message: '请输入密码' },
  { trigger: 'onBlur', pattern: /^.{4,16}$/, message: '请输入 4-16 位密码', validateEmpty: false },
]

const mobileDigits = 11

/**
 * What a field for digits keeps. People and browsers write "+86 138 0013 8000", as no mobile number here begins: that goes
 * before the rest is cut.
 */
export function digitsOf(text: string, max: number) {
  const digits = text.replace(/\D/g, '')
  return (max === mobileDigits ? digits.replace(/^(00)?86(?=1)/, '') : digits).slice(0, max)
}
export const mobileOf = (text: string) => digitsOf(text, mobileDigits)
