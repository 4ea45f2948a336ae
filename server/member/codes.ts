import { createHash, randomInt } from 'node:crypto'
import { appendFileSync, existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { addDays } from '#core/date'
import { type SmsScene, smsScenes } from '#core/session'
import { text, whole } from '../fields'
import { isRecent, type Owner } from '../owner'
import { records } from '../records'
import { Refusal, refuse } from '../refusal'
import { countTry, forgetTries } from './tries'

const minute = 60_000
const lifetime = 5 * minute
const mostTries = 5
const purposes: Record<SmsScene, string> = {
  smsLogin: '登录',
  changeMobile: '更换手机号',
  changePassword: '修改密码',
  resetPassword: '重置密码',
  resetPasscode: '关闭隐私密码',
  passwordLogin: '登录',
  leaveMobile: '更换手机号',
  deleteAccount: '注销账号',
}

/** The last code sent to a number for a scene; without a hash it is used. A stranger may have replaced the one before. */
const codes = records(
  'code',
  { mobile: text(11), scene: whole, hash: text(64), former: text(64), sentAt: whole, tries: whole },
  { backup: false, index: ['mobile'], days: 2 },
)

/** Two codes are asked for together. */
const codeName = (scene: SmsScene) => (scene === 'leaveMobile' ? '原手机号的验证码' : '验证码')
const isFresh = (house: Owner, { sentAt }: { sentAt: number }) => isRecent(house, sentAt, lifetime)
const hashOf = (...parts: (string | number)[]) => createHash('sha256').update(parts.join(' ')).digest('hex')

/** There is no gateway for text messages: whoever runs the server reads them here. */
export const outboxName = 'outbox.txt'
export const outboxOf = (dataDir: string) => join(dataDir, outboxName)

/** Makes a code; without a `dataDir` it reaches nobody. */
export function sendCode(house: Owner, mobile: string, scene: SmsScene, dataDir?: string) {
  const about = { mobile, scene: smsScenes[scene] }
  const last = codes.first(house, about)
  if (last && isRecent(house, last.sentAt, minute)) refuse('验证码一分钟只能获取一次', 429)
  const code = String(randomInt(1_000_000)).padStart(6, '0')
  const former = last && isFresh(house, last) ? last.hash : ''
  const sent = { ...about, hash: hashOf(mobile, scene, code), former, sentAt: house.at, tries: 0 }
  if (last) codes.update(house, last.id, sent)
  else codes.create(house, sent)
  if (!dataDir) return
  const message = `【澄序记】验证码 ${code}，用于${purposes[scene]}，5 分钟内有效，请勿告诉他人。`
  appendFileSync(outboxOf(dataDir), `${house.now} ${mobile} ${message}\n`, { mode: 0o600 })
}

/** Keeps in the outbox only what is wanted. */
function sift(dataDir: string, isWanted: (message: string) => boolean) {
  const messages = existsSync(outboxOf(dataDir)) ? readFileSync(outboxOf(dataDir), 'utf8').split('\n') : []
  const wanted = messages.filter(message => !message || isWanted(message))
  if (wanted.length < messages.length) writeFileSync(outboxOf(dataDir), wanted.join('\n'))
}

/** Messages of days past serve nobody. */
export const tidyOutbox = ({ today }: Owner, dataDir: string) => sift(dataDir, message => message >= addDays(today, -2))

/** For a number that belongs to nobody any more. */
export function forgetNumber(house: Owner, mobile: string, dataDir: string) {
  for (const { id } of codes.find(house, { mobile })) codes.remove(house, id)
  forgetTries(house, mobile)
  sift(dataDir, message => !message.includes(` ${mobile} `))
}

/**
 * Checks a code, and gives back how to use it up: it works once. New codes bring no new tries: those are counted on the
 * number, or on his own device. Only beside a password a code may be tried without end, or strangers could use them up.
 */
export function checkCode(house: Owner, mobile: string, scene: SmsScene, code: string, ownDevice = '') {
  const last = codes.first(house, { mobile, scene: smsScenes[scene] })
  const isFree = scene === 'passwordLogin'
  const isSpent = !isFree && !ownDevice && Number(last?.tries) >= mostTries
  if (!last?.hash || !isFresh(house, last) || isSpent) refuse(`${codeName(scene)}已失效，请重新获取`)
  const succeeded = isFree ? () => {} : countTry(house, `codes of ${mobile}${ownDevice}`, 10)
  if (![last.hash, last.former].includes(hashOf(mobile, scene, code))) {
    codes.update(house, last.id, { tries: last.tries + 1 })
    throw new Refusal(`${codeName(scene)}不正确`, 400, true)
  }
  return () => {
    succeeded()
    codes.update(house, last.id, { hash: '', former: '' })
  }
}
export const useCode = (...code: Parameters<typeof checkCode>) => checkCode(...code)()
