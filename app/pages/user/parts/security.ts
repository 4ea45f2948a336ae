// How well an account is protected.
import { maskMobile } from '#core/session'

interface Bindings {
  mobile: boolean
  password: boolean
  email: boolean
  wechat: boolean
}

/**
 * They add up to 100, the score of an account that has all four.
 */
const points: Record<keyof Bindings, number> = { mobile: 30, password: 30, email: 20, wechat: 20 }
/**
 * Has to run from high to low, as the first level reached is taken: 60 misses 80 and stops at 50.
 */
const levels = [
  { from: 80, name: '高', tone: 'success', icon: '✅' },
  { from: 50, name: '中', tone: 'warning', icon: '💡' },
  { from: 0, name: '低', tone: 'danger', icon: '⚠️' },
] as const

export function securityOf(has: Bindings) {
  const held = (Object.keys(points) as (keyof Bindings)[]).filter(name => has[name])
  const score = held.reduce((sum, name) => sum + points[name], 0)
  // One tip is shown, the first that applies, so a missing mobile number goes before a missing
  // password.
  const tips = [
    !has.mobile && '建议绑定手机号，以便找回账号',
    !has.password && '建议设置登录密码，提高账号安全性',
    held.length < 2 && '建议至少绑定2种安全方式',
    score >= 80 && '您的账号安全设置很完善！',
  ]
  const level = levels.find(({ from }) => score >= from) ?? levels[2]
  return { score, count: held.length, level, tip: tips.find(Boolean) || '' }
}

export const mobileText = (mobile = '') => (mobile.length > 7 ? maskMobile(mobile) : '未绑定手机号')

export function emailText(email = '') {
  // Without an @ there is no host, and the text counts as no address.
  const [name = '', host] = email.split('@')
  return host === undefined ? '未绑定邮箱' : `${name.slice(0, 2)}***@${host}`
}
