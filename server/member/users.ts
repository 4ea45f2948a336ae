import { isMobile, type User } from '#core/session'
import { textOf } from '#core/value'
import { sql } from '../database'
import { Field, flag, picture, text, within } from '../fields'
import { dropForeign } from '../files'
import { houseOf, type Owner } from '../owner'
import { records } from '../records'
import { refuse } from '../refusal'
import { points } from '../shop/ledgers'
import { memberOf } from '../valued'
import { pledgeFor } from './pledges'
import { countSignIns } from './sessions'

const fields = {
  mobile: text(11).locked,
  nickname: text(30).named('昵称').required,
  avatar: picture.named('头像'),
  gender: within(0, 2).named('性别'),
  email: text(100).named('邮箱'),
  /** Hashed; empty where none is set. */
  password: text(200).locked,
  /** A code that was sent to the number showed that it is the user's own. */
  proven: flag.locked,
  /** Somebody else may have filled it, and its user hasn't said yet whose it is: nobody reads along. */
  isUnsure: flag.locked,
}

/** They belong to the house, like everything that is looked up before anyone is signed in. */
export const users = records('user', fields, {
  backup: false,
  unique: ['mobile'],
  steps: [dropForeign('user', 'avatar')],
})
export const userWith = (house: Owner, mobile: string) => users.first(house, { mobile })

/** What a user is told about himself: that there is a password, not which. */
export function aboutUser(house: Owner, id: number): User {
  const { avatar, nickname, gender, mobile, email, password, createTime, isUnsure } = users.get(house, id)
  const pledge = pledgeFor(house, mobile, { id, createTime })
  const point = points.of(memberOf(house, id))
  const sessionCount = countSignIns(house, id)
  const known = { id, avatar, nickname, gender, mobile, point, email, createTime, pledge }
  return { ...known, password: password && '******', sessionCount, ...(isUnsure && { isUnsure }) }
}

/** What others learn of a user, as his account has it now. His number is nobody's business. */
export function person(user: Owner, id: number) {
  const { nickname = '', avatar = '' } = users.first(houseOf(user), sql`id = ${id}`) ?? {}
  return { id, nickname, avatar }
}

export const mobile = new Field<string>('TEXT', value => [textOf(value)].find(isMobile), '').named('手机号')
export const code = text(6).named('验证码').required
export const secondCode = text(6).named('第二个验证码')
export const newPassword = new Field<string>(
  'TEXT',
  value => {
    const password = textOf(value)
    return password.length < 4 || password.length > 16 ? refuse('请输入 4-16 位密码') : password
  },
  '',
).named('密码').required
