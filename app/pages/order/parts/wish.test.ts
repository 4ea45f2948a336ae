/*
 * Tests how an order is prepared before it is placed: finding a way of delivery that the shop
 * accepts, keeping price and choice together, and finding what is missing from the delivery
 * details. The settlement request is mocked, so each test decides what the shop answers, and when.
 * The last tests call `deliveryFault` and `readPayload` directly, without a shop.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Address } from '#core/address'

/**
 * Hoisted because the mock below is set up before the imports run.
 */
const server = vi.hoisted(() => ({ settlementOrder: vi.fn() }))
vi.mock('@/marlo/api/trade/order', () => ({ TradeOrderApi: server }))

import { deliveryFault, readPayload, useWish } from './wish'

/**
 * A refusal is an answer with an error code. `false` in the tests below means that no answer came
 * at all.
 */
const refusal = { code: 400, msg: '不支持这种配送方式', data: null }
const settled = (payPrice = 100) => ({ code: 0, msg: '', data: { price: { payPrice }, address: { id: 5 } } })
const open = () => useWish({ items: [{ skuId: 1, count: 2 }] })
/** With which type of delivery the shop was asked, and whether its refusal would have been told. */
const asked = () => server.settlementOrder.mock.calls.map(([{ deliveryType }, { silent }]) => [deliveryType, !silent])

// Also drops single replies that a test left unused, so they can't reach the next one.
beforeEach(() => void vi.resetAllMocks())

test.each([
  ['any', [settled()], [[1, false]], 'ready'],
  [
    'fetched only',
    [refusal, settled()],
    [
      [1, false],
      [2, false],
    ],
    'ready',
  ],
  [
    'not to be had',
    [refusal, refusal, refusal],
    [
      [1, false],
      [2, false],
      [undefined, true],
    ],
    'error',
  ],
  ['any, and nobody answers', [false], [[1, false]], 'error'],
])(
  'goods that are %s: only a refusal leads to the next way, and the last one is told',
  async (_, replies, calls, state) => {
    // Replies are used up in order: for 'fetched only' type 1 is refused and type 2 gets the
    // price.
    for (const reply of replies) server.settlementOrder.mockResolvedValueOnce(reply)
    const wish = open()
    await wish.load()
    expect([asked(), wish.state.value]).toEqual([calls, state])
  },
)

test('an order waits until what is chosen has its price; an answer to an older choice is dropped', async () => {
  server.settlementOrder.mockResolvedValue(settled())
  const { delivery, settlement, state, choose, load, order } = open()
  await load()
  expect(order().addressId).toBe(5)

  let answer = (_: unknown) => {}
  // This answer is held back until a newer choice has been made.
  server.settlementOrder.mockReturnValueOnce(new Promise(resolve => (answer = resolve)))
  choose({ ...delivery.value, deliveryType: 2 })
  expect(state.value).toBe('loading')
  // The newer choice gets no answer, which ends in 'error' while the older question is still open.
  server.settlementOrder.mockResolvedValueOnce(false)
  choose({ ...delivery.value, deliveryType: 1 })
  await vi.waitFor(() => expect(state.value).toBe('error'))
  answer(settled(200))
  // Gives the late answer time to be handled, or the check would pass before it could do harm.
  await new Promise(done => setTimeout(done))
  // The price is still 100 from the first load: the late 200 was dropped and the state stayed as
  // it was.
  expect([state.value, settlement.value?.price.payPrice]).toEqual(['error', 100])

  await load()
  expect(state.value).toBe('ready')
  const { length } = server.settlementOrder.mock.calls
  choose({ ...delivery.value, receiverName: '小明', pickUpInfo: { id: 1 } })
  // The name and the store don't change the price here, so the shop isn't asked again.
  expect(server.settlementOrder.mock.calls).toHaveLength(length)
})

/**
 * A complete pick-up order; the rows below spoil one field each.
 */
const fetched = { deliveryType: 2 as const, pickUpInfo: { id: 1 }, receiverName: '小明', receiverMobile: '13800138000' }
test.each([
  [{ deliveryType: 1 as const }, '请选择收货地址'],
  [{ deliveryType: 1 as const, addressInfo: { id: 1 } as Address }, undefined],
  [{ ...fetched, pickUpInfo: {} }, '请选择自提门店地址'],
  [{ ...fetched, receiverMobile: '' }, '请填写联系人或联系人电话'],
  [{ ...fetched, receiverName: '小 明' }, '请填写您的真实姓名'],
  [{ ...fetched, receiverMobile: '12800138000' }, '请填写正确的手机号'],
  [fetched, undefined],
  [{}, undefined],
])('an order to %o: %s', (delivery, fault) => {
  // Each row names only what matters to it, the rest stays empty. Without a type of delivery no
  // fault is found.
  const nothing = { addressInfo: {}, pickUpInfo: {}, receiverName: '', receiverMobile: '', isPickUp: true }
  expect(deliveryFault({ ...nothing, ...delivery })).toBe(fault)
})

// Covers no text, broken JSON, JSON that is no object with items, items that are no list, and an
// empty list.
test.each(['', '{', 'null', '[]', '{"items":5}', '{"items":[]}'])('a broken address holds no order: %s', data => {
  expect(readPayload(data)).toBeUndefined()
})
