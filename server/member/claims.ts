// Who first proves that a number is his. A stranger may have registered it before: what he put into the account stays
// until its user has said whose it is, and until then nobody reads along.
import { calledAs, declaredKinds } from '#core/kinds'
import { defaultNickname } from '#core/session'
import { type Fields, isEqual } from '#core/value'
import { sql } from '../database'
import type { Shape } from '../fields'
import { wasMade } from '../firsts'
import { groups, members } from '../groups'
import { type AnyRecords, kinds } from '../kinds'
import { raiseGroupsOf } from '../membership'
import { houseOf, type Owner } from '../owner'
import { whoBrought } from '../shop/promoters'
import { forgetDevices, ownDevice } from './devices'
import { endSessions } from './sessions'
import { person, users } from './users'

/** What was done in the shop: no backup holds it. */
const inShop = new Map([
  ['order', '个订单'],
  ['chatMessage', '条客服消息'],
])
/** What is told of an account, by the words that count it: whatever people write, in any kind. */
function wordFor({ kind, backupLabel, fields }: AnyRecords) {
  const { label, counter = '个' } = calledAs(kind)
  const isTold = backupLabel !== undefined || Object.values(fields).some(({ isByHand }) => isByHand)
  return inShop.get(kind) ?? (isTold ? counter + (backupLabel ?? label) : undefined)
}

/** What a new user finds is nobody's, as long as he hasn't touched it. */
const isWritten = (user: Owner, { kind }: AnyRecords) =>
  wasMade(user, kind) ? sql`updateTime <> createTime` : sql`TRUE`

const groupsOf = (user: Owner) => {
  const ids = members.find(houseOf(user), { userId: user.id }).map(({ groupId }) => groupId)
  return groups.find(houseOf(user), { id: ids })
}

/** What somebody has said of himself, and how he has set up the app: a passcode keeps out whoever doesn't know it. */
function settingsOf(user: Owner) {
  const { nickname, email, ...account } = users.get(houseOf(user), user.id)
  const setting = kinds.get('setting')!
  const chosen = (fields: Shape, row: Fields = {}) =>
    Object.entries(fields).flatMap(([name, { label, initial, isLocked }]) =>
      !isLocked && name in row && !isEqual(row[name], initial) ? [label] : [],
    )
  return [
    ...(nickname === defaultNickname ? [] : [`昵称“${nickname}”`]),
    ...(email ? [`邮箱“${email}”`] : []),
    ...chosen(users.fields, account),
    ...new Set(chosen(setting.fields, { ...setting.find(user, undefined, { limit: 1 })[0] })),
  ]
}

/** What is in an account: "12个事项", "家庭“我们”". Whoever brought it to the shop earns by it. */
export function contentsOf(user: Owner): string[] {
  const counts = new Map<string, number>()
  for (const name of new Set([...declaredKinds.keys(), ...kinds.keys()])) {
    const kind = kinds.get(name)!
    const word = wordFor(kind)
    if (word) counts.set(word, (counts.get(word) ?? 0) + kind.count(user, isWritten(user, kind)))
  }
  const promoter = whoBrought(houseOf(user), user.id)
  return [
    ...[...counts].flatMap(([word, count]) => (count ? [count + word] : [])),
    ...groupsOf(user).map(({ type, name }) => `${type === 'family' ? '家庭' : '团队'}“${name}”`),
    ...(promoter ? [`推广人“${person(user, promoter).nickname}”`] : []),
    ...settingsOf(user),
  ]
}

/**
 * A code that was sent to its number has come back. If it is the first one, all who were signed in go, and their devices
 * count for nothing any more; answers whether that was so. On a device of his own nobody is asked whose the account is.
 */
export function proveNumber(house: Owner, id: number, device: string): boolean {
  const account = users.get(house, id)
  if (account.proven) return false
  const user = { ...house, id }
  const isUnsure = !ownDevice(house, device, account) && contentsOf(user).length > 0
  users.update(house, id, { proven: true, isUnsure })
  if (isUnsure) raiseGroupsOf(user)
  endSessions(house, id)
  forgetDevices(house, id)
  return true
}

/** All of it is his, and those with whom he shares it see it again. */
export function keepAll(user: Owner) {
  users.update(houseOf(user), user.id, { isUnsure: false })
  raiseGroupsOf(user)
}
