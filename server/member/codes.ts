import { createHash, randomInt } from 'node:crypto'
import { appendFileSync, existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { addDays } from '#core/date'
import { type Lacking, type SmsScene, smsScenes } from '#core/session'
import { text, whole } from '../fields'
import { isRecent, type Owner } from '../owner'
import { records } from '../records'
import { Refusal, refuse } from '../refusal'
import { countTry, forgetTries, isTriedOften } from './tries'

const minute = 60_000
const lifetime = 5 * minute
/** Wrong ones for a number within an hour, or from somebody who has tries of his own. */
const mostWrong = 10

/** A second code is brought by the first one alone. */
const scenes = { ...smsScenes, second: 0 }
type Scene = keyof typeof scenes
const purposes: Record<Scene, string> = {
  smsLogin: '登录',
  changeMobile: '更换手机号',
  changePassword: '修改密码',
  resetPassword: '重置密码',
  resetPasscode: '关闭隐私密码',
  passwordLogin: '登录',
  leaveMobile: '更换手机号',
  deleteAccount: '注销账号',
  second: '确认是你本人',
}

/** The last code sent to a number for a scene; without a hash it is used. A stranger may have replaced the one before. */
const codes = records(
  'code',
  { mobile: text(11), scene: whole, hash: text(64), former: text(64), sentAt: whole, tries: whole },
  { backup: false, index: ['mobile'], days: 2 },
)

/** Two codes are asked for together. */
const codeName = (scene: Scene) =>
  ({ leaveMobile: '原手机号的验证码', second: '第二个验证码' })[scene as string] ?? '验证码'
export const isFresh = (house: Owner, { sentAt }: { sentAt: number }) => isRecent(house, sentAt, lifetime)
const hashOf = (...parts: (string | number)[]) => createHash('sha256').update(parts.join(' ')).digest('hex')

/** There is no gateway for text messages: whoever runs the server reads them here. */
export const outboxName = 'outbox.txt'
export const outboxOf = (dataDir: string) => join(dataDir, outboxName)

/** Makes a code; without a `dataDir` it reaches nobody. */
export function sendCode(house: Owner, mobile: string, scene: Scene, dataDir?: string) {
  const last = lastFor(house, mobile, scene)
  // a stranger may have asked for it: it serves all the same
  if (last && isRecent(house, last.sentAt, minute))
    refuse(last.hash ? '验证码刚刚发过，请输入收到的那个' : '验证码一分钟只能获取一次', 429)
  const code = String(randomInt(1_000_000)).padStart(6, '0')
  const former = last && isFresh(house, last) ? last.hash : ''
  const sent = { mobile, scene: scenes[scene], hash: hashOf(mobile, scene, code), former, sentAt: house.at, tries: 0 }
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

const lastFor = (house: Owner, mobile: string, scene: Scene) => codes.first(house, { mobile, scene: scenes[scene] })
/** Wrong tries use up no code but the second, of which only those know who have the first. */
const isValid = (house: Owner, scene: Scene, code: ReturnType<typeof lastFor>): code is NonNullable<typeof code> =>
  !!code?.hash && isFresh(house, code) && (scene !== 'second' || code.tries < mostWrong)

/** Checks a code, and gives back how to use it up: it works once, on any device. That answers when it was sent. */
function compare(house: Owner, mobile: string, scene: Scene, code: string) {
  const last = lastFor(house, mobile, scene)
  if (!isValid(house, scene, last)) refuse(`${codeName(scene)}已失效，请重新获取`)
  if (![last.hash, last.former].includes(hashOf(mobile, scene, code))) {
    codes.update(house, last.id, { tries: last.tries + 1 })
    throw new Refusal(`${codeName(scene)}不正确`, 400, true)
  }
  return () => {
    codes.update(house, last.id, { hash: '', former: '' })
    return last.sentAt
  }
}

/** By this a device shows that it was the one to use a code. */
export const useOf = (device: string, mobile: string, scene: SmsScene, code: string) =>
  hashOf(device, mobile, scene, code)

/** A code that opens nothing by itself, beside a password: it may be tried without end. */
export const useCodeBeside = (house: Owner, mobile: string, code: string) =>
  compare(house, mobile, 'passwordLogin', code)()

/** Of somebody who has tries of his own: he is signed in, or was before on this device. */
export function checkCode(house: Owner, mobile: string, scene: SmsScene, code: string, own: string) {
  const succeeded = countTry(house, `codes of ${mobile}${own}`, mostWrong)
  const use = compare(house, mobile, scene, code)
  return () => {
    succeeded()
    return use()
  }
}

/**
 * Of anybody, who may have tries of his own. Among strangers' many wrong ones a right one may have been guessed: it brings
 * another one to the number, and only both count. So nobody is kept out by others' tries.
 */
export function useCodes(
  { house, dataDir }: { house: Owner; dataDir: string },
  mobile: string,
  scene: SmsScene,
  { code, secondCode }: { code: string; secondCode: string },
  own: string,
) {
  if (own) return checkCode(house, mobile, scene, code, own)()
  const tries = `codes of ${mobile}`
  const isOften = isTriedOften(house, tries, mostWrong)
  const succeeded = countTry(house, tries, Infinity)
  const use = compare(house, mobile, scene, code)
  if (isOften) {
    const second = lastFor(house, mobile, 'second')
    const isThere = isValid(house, 'second', second)
    if (!isThere || !secondCode) {
      if (!isThere || !isRecent(house, second.sentAt, minute)) sendCode(house, mobile, 'second', dataDir)
      const lacks: Lacking = 'secondCode'
      const told = `为确认是你本人，又发了一个验证码（在服务器的 ${outboxName} 里），请一起输入`
      throw new Refusal(told, 400, true, { lacks })
    }
    compare(house, mobile, 'second', secondCode)()
  }
  succeeded()
  return use()
}
