// Coupons: what the shop hands out, what members have of it, and how it lowers the price of an order.
import { runAt } from '#core/activity'
import {
  type Coupon,
  type CouponOffer,
  type CouponTemplate,
  couponOff,
  couponStatus,
  discountTypes,
  offerScopes,
  validityTypes,
} from '#core/coupon'
import { addDays } from '#core/date'
import { type PriceLine, takeOff, toPay } from '#core/price'
import { type Sql, sql } from '../database'
import { due } from '../due'
import { flag, id, list, oneOf, readAll, text, type Values, whole } from '../fields'
import { houseOf, instantOf, type Owner } from '../owner'
import { records } from '../records'
import { refuse } from '../refusal'
import { type Valued, valued } from '../valued'
import { isOffered } from './ended'
import { listen } from './events'
import { type Asked, priceStep, settle } from './prices'
import { scopeOf } from './scope'

const offer = {
  name: text(50).required,
  description: text(500),
  usePrice: whole,
  discountType: oneOf(...Object.values(discountTypes)),
  discountPrice: whole,
  discountPercent: whole,
  productScope: oneOf(...Object.values(offerScopes)),
  productScopeValues: list(id, 200),
  validityType: oneOf(...Object.values(validityTypes)),
  fixedEndTerm: whole,
  validStartTime: whole,
  validEndTime: whole,
}
/** They belong to the house, and can be taken between their two times: each member may take one a round. */
export const couponTemplates = records(
  'couponTemplate',
  {
    ...offer,
    /** How many are left of this round's. */
    stock: whole,
    pieces: whole,
    /** When its time is over, it begins anew. */
    isRenewed: flag,
    isEnded: flag,
  },
  { backup: false, order: sql`id` },
)
type Template = Values<typeof couponTemplates.fields> & { id: number }

/** As they were when they were taken. An order holds its coupon until it is closed. */
const fields = { ...offer, templateId: id, orderId: id }
export const coupons = valued('coupon', fields, { index: ['templateId', 'orderId'] })

/** What can be taken now. */
const canBeTaken = (at: number) => sql`${isOffered} AND stock > 0 AND validStartTime <= ${at} AND validEndTime > ${at}`
const hasTaken = (member: Owner, { id, validStartTime }: Template) =>
  !!coupons.first(member, sql`templateId = ${id} AND createTime >= ${validStartTime}`)
const isLeft = (house: Owner, id: number) =>
  couponTemplates.count(house, sql`id = ${id} AND ${canBeTaken(house.at)}`) > 0

/** As somebody sees it, who needn't be signed in. */
export const shownTemplate = (template: Template, house: Owner, user?: Owner): CouponTemplate => ({
  ...template,
  canTake: isLeft(house, template.id) && !(user && hasTaken(user, template)),
})
/** What is gone or over shows only to who has taken one. */
export const shownTo = (house: Owner, user?: Owner) =>
  sql`(${canBeTaken(house.at)} OR id IN (SELECT templateId FROM coupon WHERE owner = ${user?.id ?? -1}))`

export function takeCoupon(member: Owner, templateId: number) {
  const house = houseOf(member)
  const template = couponTemplates.first(house, { id: templateId }) ?? refuse('没有这张优惠券')
  if (hasTaken(member, template)) refuse('你已经领过这张优惠券')
  if (!isLeft(house, templateId)) refuse('优惠券已领完或已过期')
  couponTemplates.update(house, templateId, { stock: template.stock - 1 })
  const taken = readAll(offer, template, member.zone)
  const midnight = `${addDays(member.today, taken.fixedEndTerm + 1)}T00:00:00` // at the end of its last day
  const valid = taken.validityType === validityTypes.days && {
    validStartTime: member.at,
    validEndTime: instantOf(midnight, member.zone),
  }
  return coupons.add(member, { ...taken, ...valid, templateId }).id
}
due('coupons', function* (house) {
  for (const { id } of couponTemplates.find(house, sql`isRenewed AND ${isOffered} AND validEndTime <= ${house.at}`))
    yield () => {
      const { pieces, validStartTime: startTime, validEndTime: endTime, ...template } = couponTemplates.get(house, id)
      const next = runAt({ ...template, startTime, endTime }, house.at)
      couponTemplates.update(house, id, { validStartTime: next.startTime, validEndTime: next.endTime, stock: pieces })
    }
})

/** Which of the coupons are in a state now. */
export const withStatus = (at: number, status: number): Sql => {
  if (status === couponStatus.used) return sql`orderId > 0`
  return status === couponStatus.unused
    ? sql`orderId = 0 AND validEndTime > ${at}`
    : sql`orderId = 0 AND validEndTime <= ${at}`
}
export function shownCoupon(coupon: Valued<typeof fields>, at: number): Coupon {
  const { used, expired, unused } = couponStatus
  return { ...coupon, status: coupon.orderId ? used : coupon.validEndTime <= at ? expired : unused }
}

/** What it would take off these lines, at what the steps before have left of their price. */
function useOn(member: Owner, coupon: CouponOffer, lines: readonly PriceLine[]) {
  const isMeant = scopeOf(houseOf(member), coupon.productScope, coupon.productScopeValues)
  const off = couponOff(coupon, toPay(lines.filter(isMeant)))
  return { off, lines: takeOff(lines, off, isMeant) }
}
priceStep('coupon', (member, { couponId }) => {
  if (!couponId) return undefined
  const coupon =
    coupons.first(member, sql`id = ${couponId} AND ${withStatus(member.at, couponStatus.unused)}`) ??
    refuse('优惠券已使用或已过期，请重新选择')
  return ({ lines }) => {
    const used = useOn(member, coupon, lines)
    return used.off ? { lines: used.lines } : refuse('这张优惠券不能用于这些商品')
  }
})

/** Those that somebody can still use, each with whether it is for this order. */
export function couponsFor(member: Owner, asked: Asked) {
  const { lines } = settle(member, { ...asked, couponId: 0, pointStatus: false })
  return coupons
    .find(member, withStatus(member.at, couponStatus.unused), { order: sql`validEndTime, id`, limit: 100 })
    .map(coupon => ({ ...coupon, match: useOn(member, coupon, lines).off > 0 }))
}

listen('coupon', {
  orderMade(member, { id, couponPrice }, { couponId }) {
    if (couponPrice) coupons.move(member, couponId, { orderId: 0 }, { orderId: id })
  },
  orderClosed(member, { id: orderId }) {
    const held = coupons.first(member, { orderId })
    if (held) coupons.move(member, held.id, { orderId }, { orderId: 0 })
  },
})
