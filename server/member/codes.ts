import { createHash, randomInt } from 'node:crypto'
import { appendFileSync } from 'node:fs'
import { join } from 'node:path'
import { type SmsScene, smsScenes } from '#core/session'
import { text, whole } from '../fields'
import type { Owner } from '../owner'
import { records } from '../records'
import { Refusal, refuse } from '../refusal'
import { countTry } from './tries'

const minute = 60_000
const mostTries = 5
const purposes: Record<SmsScene, string> = {
  smsLogin: '登录',
  changeMobile: '更换手机号',
  changePassword: '修改密码',
  resetPassword: '重置密码',
  resetPasscode: '关闭隐私密码',
}

/** The last code sent to a number for a scene; without a hash it is used. */
const codes = records(
  'code',
  { mobile: text(11), scene: whole, hash: text(64), sentAt: whole, tries: whole },
  { index: ['mobile'], days: 2 },
)

const hashOf = (...parts: (string | number)[]) => createHash('sha256').update(parts.join(' ')).digest('hex')

/** There is no gateway for text messages: whoever runs the server reads them here. */
export const outboxName = 'outbox.txt'
export const outboxOf = (dataDir: string) => join(dataDir, outboxName)

/** Makes a code; without a `dataDir` it reaches nobody. */
export function sendCode(house: Owner, mobile: string, scene: SmsScene, dataDir?: string) {
  const about = { mobile, scene: smsScenes[scene] }
  const last = codes.first(house, about)
  if (last && house.at - last.sentAt < minute) refuse('验证码一分钟只能获取一次', 429)
  const code = String(randomInt(1_000_000)).padStart(6, '0')
  const sent = { ...about, hash: hashOf(mobile, scene, code), sentAt: house.at, tries: 0 }
  if (last) codes.update(house, last.id, sent)
  else codes.create(house, sent)
  if (!dataDir) return
  const message = `【澄序记】验证码 ${code}，用于${purposes[scene]}，5 分钟内有效，请勿告诉他人。`
  appendFileSync(outboxOf(dataDir), `${house.now} ${mobile} ${message}\n`, { mode: 0o600 })
}

/** Takes a code: it works once. New codes bring no new tries: those are counted on the number, or on his own device. */
export function useCode(house: Owner, mobile: string, scene: SmsScene, code: string, ownDevice = '') {
  const last = codes.first(house, { mobile, scene: smsScenes[scene] })
  const isSpent = !ownDevice && Number(last?.tries) >= mostTries
  if (!last?.hash || house.at - last.sentAt > 5 * minute || isSpent) refuse('验证码已失效，请重新获取')
  const succeeded = countTry(house, `codes of ${mobile}${ownDevice}`, 10)
  if (last.hash !== hashOf(mobile, scene, code)) {
    codes.update(house, last.id, { tries: last.tries + 1 })
    throw new Refusal('验证码不正确', 400, true)
  }
  succeeded()
  codes.update(house, last.id, { hash: '' })
}
