// A session may be a copy. Whoever changes what the account hangs on shows that it is his.
import type { SmsScene } from '#core/session'
import { text } from '../fields'
import type { Owner } from '../owner'
import { refuse } from '../refusal'
import { checkCode } from './codes'
import { ownDevice } from './devices'
import { isPassword } from './passwords'
import { countTry } from './tries'
import { users } from './users'

/** The password, or a code that was sent to the account's own number. */
export const proof = { password: text(100).named('密码'), ownCode: text(6).named('验证码') }

interface Call {
  user: Owner
  house: Owner
  address: string
  device: string
  body: { password: string; ownCode: string }
}

/** Gives back the check, to be made together with the change; that gives back how to count the proof as used. */
export async function prove({ user, house, address, device, body }: Call, scene: SmsScene): Promise<() => () => void> {
  const account = users.get(house, user.id)
  // he is signed in: strangers' tries count elsewhere
  const own = ownDevice(house, device, account) || String(user.id)
  if (!body.password && !body.ownCode) refuse('请输入登录密码，或发到原手机号的验证码')
  if (!body.password) return () => checkCode(house, account.mobile, scene, body.ownCode, own)
  const succeeded = countTry(house, `into ${account.mobile}${own}`, 10)
  const isRight = await isPassword({ address, own }, body.password, account.password)
  return () => {
    if (!isRight || users.get(house, user.id).password !== account.password) refuse('密码不正确')
    return succeeded
  }
}
