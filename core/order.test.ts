/*
 * Pins down what a member is told about an order, which buttons he gets, and what a refund gives
 * back. One line and one paid order that holds it serve as the base, and each case spreads its few
 * changes over them. The casts let the base leave out fields, so a case has to add those that its
 * function reads, such as `usePoint` or `deliveryPrice`.
 */
import { expect, test } from 'vitest'
import {
  canAskBack,
  type MembersOrder,
  orderButtons,
  orderStatusHint,
  orderStatusText,
  refundedPoints,
  refundOf,
  type TradeOrderItem,
  worthText,
} from './order'

const item = { id: 1, payPrice: 2500, isRefunded: false, afterSaleStatus: 0 } as TradeOrderItem
const order = { status: 10, deliveryType: 1, logisticsNo: '', commentStatus: false, items: [item] } as MembersOrder

test.each<[Partial<MembersOrder>, string, string]>([
  [{ status: 0 }, '待付款', 'cancel pay'],
  [{ status: 10 }, '待发货', ''],
  [{ status: 10, deliveryType: 2 }, '待提货', ''],
  [{ status: 10, combinationRecordId: 5 }, '待发货', 'combination'],
  [{ status: 20, logisticsNo: 'SF1' }, '待收货', 'confirm express'],
  [{ status: 30, logisticsNo: 'SF1' }, '待评价', 'express comment delete'],
  [{ status: 30, deliveryType: 2, commentStatus: true }, '已完成', 'delete'],
  [{ status: 40, logisticsNo: 'SF1' }, '已关闭', 'delete'],
])('%j is %s: %s', (state, text, buttons) => {
  // The buttons come in the order of the keys of `can` in `orderButtons`, so moving a key there
  // changes these texts.
  expect([orderStatusText({ ...order, ...state }), orderButtons({ ...order, ...state }).join(' ')]).toEqual([
    text,
    buttons,
  ])
})

test.each<[boolean, number, Partial<TradeOrderItem>]>([
  [true, 10, {}],
  [true, 30, {}],
  [false, 0, {}],
  [false, 40, {}],
  [false, 20, { afterSaleStatus: 10 }],
  [false, 20, { isRefunded: true }],
  [false, 10, { status_text: '待成团' }],
])('a refund can be asked for: %s, in status %s with %j', (can, status, state) =>
  expect(canAskBack({ ...order, status }, { ...item, ...state })).toBe(can),
)

test('what went back is told in money, in points or in both', () => {
  const closed = { ...order, status: 40, closeReason: '', refundPrice: 0, usePoint: 0 }
  const back = { ...item, pointPrice: 1923, isRefunded: true }
  // Only the refunded line counts, with 1923 + 0 points; the 5 of the other one stay out.
  const both = { ...closed, refundPrice: 577, items: [back, { ...item, pointPrice: 5 }] }
  expect(orderStatusHint(both)).toBe('款项已退回')
  expect(worthText(577, refundedPoints(both))).toBe('¥5.77、1923 积分')
  expect(orderStatusHint({ ...closed, items: [back] })).toBe('积分已退回')
  expect(orderStatusHint({ ...closed, items: [{ ...back, isRefunded: false }] })).toBe('订单已取消')
})

test('the freight comes back with the last line, unless the parcel was sent', () => {
  const items = [item, { ...item, id: 2, isRefunded: true }, { ...item, id: 3 }]
  const paid = { ...order, deliveryPrice: 800, items }
  expect(refundOf(paid, item)).toBe(2500)
  // Beside this line only a refunded one is left, so it is the last: 2500 + 800 = 3300.
  expect(refundOf({ ...paid, items: items.slice(0, 2) }, item)).toBe(3300)
  expect(refundOf({ ...paid, items: items.slice(0, 2), status: 20 }, item)).toBe(2500)
})
