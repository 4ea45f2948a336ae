// Who brought whom to the shop. It belongs to the house: each member stands there once, and is found by whom he brought.
import { flag, id, whole } from '../fields'
import { leaves } from '../leaves'
import { users } from '../member/users'
import { houseOf, type Owner } from '../owner'
import { records } from '../records'
import { refuse } from '../refusal'

const promoters = records(
  'promoter',
  { memberId: id, referrerId: id, bindTime: whole, isBarred: flag },
  { unique: ['memberId'], index: ['referrerId'], isNote: true },
)

const about = (house: Owner, memberId: number) => promoters.first(house, { memberId })
function write(house: Owner, memberId: number, values: { referrerId?: number; bindTime?: number; isBarred?: boolean }) {
  const known = about(house, memberId)
  if (known) promoters.update(house, known.id, values)
  else promoters.create(house, { memberId, ...values })
}

/** 0 when nobody did. */
export const whoBrought = (house: Owner, memberId: number) => about(house, memberId)?.referrerId ?? 0

/** Everybody may earn commission until the shop bars him. */
export const mayEarn = (house: Owner, memberId: number) => !about(house, memberId)?.isBarred
export const bar = (house: Owner, memberId: number, isBarred: boolean) => write(house, memberId, { isBarred })

/** The first one counts for good; answers whether this is he. */
export function bind(member: Owner, referrerId: number) {
  const house = houseOf(member)
  if (whoBrought(house, member.id)) return false
  if (!users.first(house, { id: referrerId })) refuse('分享者不存在')
  const above = whoBrought(house, referrerId)
  if ([referrerId, above, whoBrought(house, above)].includes(member.id)) refuse('不能绑定自己或自己的团队')
  write(house, member.id, { referrerId, bindTime: member.at })
  return true
}

leaves('promoters', function* (user) {
  const house = houseOf(user)
  const known = about(house, user.id)
  if (known) yield () => promoters.removeForGood(house, known.id)
})
