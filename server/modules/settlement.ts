/*
 * Works out what an order would cost, and keeps the member's points in step with his orders. Two
 * price steps are registered on loading, freight and points; settle runs the steps and the route
 * only arranges the result. Points are really booked by the listeners, when an order is made,
 * refunded or closed.
 */
import { deliveryTypes } from '#core/goods'
import { freightOf, type PriceStepName, takeOff } from '#core/price'
import type { Settlement } from '#core/settlement'
import { sql } from '../database'
import type { Owner } from '../owner'
import { routes } from '../routes'
import { couponsFor } from '../shop/coupons'
import { listen } from '../shop/events'
import { points } from '../shop/ledgers'
import { asked, priceStep, settle } from '../shop/prices'
import { memberOf } from '../valued'
import { addresses } from './address'

// Only express delivery adds freight. It is reckoned from the sum of the lines' payPrice as the
// step receives them, so what was taken off before it counts.
priceStep('freight', (_member, { deliveryType }) =>
  deliveryType === deliveryTypes.express
    ? ({ lines }) => ({ deliveryPrice: freightOf(lines.reduce((sum, { payPrice }) => sum + payPrice, 0)) })
    : undefined,
)

/** A point is worth a fen. */
priceStep('points', (member, { pointStatus }) =>
  pointStatus ? ({ lines }) => ({ lines: takeOff(lines, points.of(member)) }) : undefined,
)
/**
 * A zero amount books nothing, so orders paid without points leave no empty rows in the ledger.
 */
const giveBack = (member: Owner, amount: number, event: string) =>
  void (amount && points.book(member, { amount, title: '退回订单抵扣', event }))
listen('settlement', {
  orderMade(member, { id, pointPrice }) {
    // The event names what caused a booking; order, refund and cancel have their own words, so
    // bookings for the same id stay apart.
    if (pointPrice) points.book(member, { amount: -pointPrice, title: '订单抵扣', event: `order ${id}` })
  },
  itemRefunded: (member, _order, { id, pointPrice }) => giveBack(member, pointPrice, `refund ${id}`),
  orderClosed(member, { id, items }) {
    // Refunded items have had their points back already. Of two items with 30 and 20, the first
    // refunded, closing the order returns 20 and not 50.
    const left = items.filter(({ isRefunded }) => !isRefunded)
    giveBack(
      member,
      left.reduce((sum, { pointPrice }) => sum + pointPrice, 0),
      `cancel ${id}`,
    )
  },
})

/** What the steps are called that lower the price for everybody. */
const promotions: Partial<Record<PriceStepName, string>> = {
  discount: '限时折扣',
  activity: '活动优惠',
  reward: '满减优惠',
}

export default routes('/trade/order', {
  /** What an order would cost. Nothing is written. */
  'POST /settlement': {
    body: asked,
    run({ user, house, body }): Settlement {
      const member = memberOf(house, user.id)
      // What isn't named here stays in price, and so goes out to the client as part of it.
      const { type, activityId, usePoint, lines, taken, ...price } = settle(member, body)
      // No coupons are offered beside an activity. The address asked for is looked up among the
      // member's own; failing that his default one is used, and then null.
      return {
        type,
        items: lines,
        price,
        promotions: Object.entries(promotions).flatMap(([step, name]) => {
          // A step that took nothing off is left out instead of being shown with 0.
          const price = taken[step as PriceStepName]
          return price ? [{ name, price }] : []
        }),
        coupons: activityId ? [] : couponsFor(member, body),
        address:
          addresses.first(member, sql`id = ${body.addressId}`) ?? addresses.first(member, sql`defaultStatus`) ?? null,
        totalPoint: points.of(member),
        usePoint: usePoint || price.pointPrice,
      }
    },
  },
})
