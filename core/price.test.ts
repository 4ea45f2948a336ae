/*
 * Checks that the steps of a price run in their fixed order and that its figures add up, then how
 * an amount is split among lines.
 */
import { expect, test } from 'vitest'
import { type PriceStep, priceOf, takeOff } from './price'

const goods = [
  { spuId: 1, skuId: 1, categoryId: 1, price: 1000, count: 2 },
  { spuId: 2, skuId: 2, categoryId: 1, price: 99, count: 1 },
]
/**
 * Takes the amount off each line, not off the order, and may go below zero. `priceOf` stops at 0,
 * so 100 off the line of 99 counts as 99.
 */
const less =
  (fen: number): PriceStep =>
  ({ lines }) => ({ lines: lines.map(line => ({ ...line, payPrice: line.payPrice - fen })) })

test.each([
  [{}, { totalPrice: 2099, payPrice: 2099 }],
  [
    // whatever order they are named in, freight is worked out before the coupon
    {
      coupon: less(50),
      // The discount has already brought the first line from 2000 to 1990, so freight is due.
      freight: ({ lines }) => ({ deliveryPrice: lines[0]!.payPrice < 2000 ? 800 : 0 }),
      discount: less(10),
    },
    { totalPrice: 2099, discountPrice: 20, couponPrice: 100, deliveryPrice: 800, payPrice: 2779 },
  ],
  // no line costs less than nothing
  [{ points: less(100) }, { pointPrice: 199, payPrice: 1900 }],
] satisfies [Parameters<typeof priceOf>[1], object][])('the figures of a price add up: %o', (steps, figures) => {
  const price = priceOf(goods, steps)
  expect(price).toMatchObject(figures)
  const { totalPrice, deliveryPrice, discountPrice, couponPrice, pointPrice, payPrice } = price
  expect(totalPrice + deliveryPrice - discountPrice - couponPrice - pointPrice).toBe(payPrice)
})

// Running sums are rounded, not single shares: a third of 100 gives 33, 67, 100, so the lines bear
// 33, 34 and 33.
test.each([
  [[100, 100, 100], 100, [67, 66, 67]],
  [[1, 1, 1], 2, [0, 1, 0]],
  [[0, 999, 1], 999, [0, 1, 0]],
  [[250, 50], 999, [0, 0]],
  [[0], 5, [0]],
])('of %o each line bears its share of %i, to the fen', (prices, amount, left) => {
  const lines = takeOff(
    prices.map(payPrice => ({ payPrice })),
    amount,
  )
  expect(lines.map(({ payPrice }) => payPrice)).toEqual(left)
})
