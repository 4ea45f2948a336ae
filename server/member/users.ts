import { isMobile, type User } from '#core/session'
import { textOf } from '#core/value'
import { sql } from '../database'
import { Field, flag, text, within } from '../fields'
import { houseOf, type Owner } from '../owner'
import { records } from '../records'
import { refuse } from '../refusal'
import { points } from '../shop/ledgers'
import { memberOf } from '../valued'
import { countSignIns } from './sessions'

/** A picture that we keep, or one from a safe address; never a script. */
const picture = new Field<string>(
  'TEXT',
  value => [textOf(value)].find(address => /^(https:\/)?\/\w\S{1,480}$/.test(address)),
  '',
)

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
}

/** They belong to the house, like everything that is looked up before anyone is signed in. */
export const users = records('user', fields, { unique: ['mobile'] })
export const userWith = (house: Owner, mobile: string) => users.first(house, { mobile })

/** What a user is told about himself: that there is a password, not which. */
export function aboutUser(house: Owner, id: number): User {
  const { avatar, nickname, gender, mobile, email, password, createTime } = users.get(house, id)
  const sessionCount = countSignIns(house, id)
  const known = { id, avatar, nickname, gender, mobile, point: points.of(memberOf(house, id)), email, createTime }
  return { ...known, password: password && '******', sessionCount }
}

/** What others learn of a user, as his account has it now. His number is nobody's business. */
export function person(user: Owner, id: number) {
  const { nickname = '', avatar = '' } = users.first(houseOf(user), sql`id = ${id}`) ?? {}
  return { id, nickname, avatar }
}

export const mobile = new Field<string>('TEXT', value => [textOf(value)].find(isMobile), '').named('手机号')
export const code = text(6).named('验证码').required
export const newPassword = new Field<string>(
  'TEXT',
  value => {
    const password = textOf(value)
    return password.length < 4 || password.length > 16 ? refuse('请输入 4-16 位密码') : password
  },
  '',
).named('密码').required
