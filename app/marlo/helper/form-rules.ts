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

/** What a field for digits keeps; browsers may fill in a number as "+86 138 0013 8000". */
export const digitsOf = (text: string, max: number) =>
  text
    .replace(/\D/g, '')
    .replace(/^86(?=1\d{10}$)/, '')
    .slice(0, max)
