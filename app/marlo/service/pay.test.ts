/*
 * Runs the checkout logic of `./pay` against mocks of the phone, the router, the order API and the
 * provider, and checks which methods can be chosen and where an attempt ends. A test sets the
 * server's reply and the text that the payment sheet gives back, awaits `done`, then reads the
 * last redirect or toast. Before each test the cashier for order 5 is put on top, because without
 * it no attempt redirects.
 */
import { beforeEach, expect, test, vi } from 'vitest'

/**
 * `vi.mock` calls are moved above the imports, so what their factories return has to be hoisted
 * with them.
 */
const device = vi.hoisted(() => ({ requestPayment: vi.fn(), toast: vi.fn(), complain: vi.fn(), dialog: vi.fn() }))
const app = vi.hoisted(() => ({ submitOrder: vi.fn(), redirect: vi.fn(), pages: vi.fn() }))
vi.mock('@/phone/payment', () => device)
vi.mock('@/phone/feedback', () => device)
vi.mock('@/phone/nav', () => app)
vi.mock('@/marlo/api/pay/order', () => ({ PayOrderApi: app }))
vi.mock('@/marlo/router', () => ({ router: app }))
vi.mock('@/marlo/platform/provider', () => ({ useProvider: () => ({}) }))

import MallPay, { getPayMethods } from './pay'

const opened = (displayContent = '') => ({ code: 0, msg: '', data: { displayContent } })
/**
 * The query holds text while the tests pay for the number 5: `goPayResult` compares with
 * `String(id)`.
 */
const cashier = { route: 'pages/pay/index', query: { id: '5' } }
beforeEach(() => {
  // This drops return values too, so `pages` has to get its own again afterwards.
  vi.resetAllMocks()
  app.pages.mockReturnValue([cashier])
})

test('only what the app can do, and the server allows, can be chosen', () => {
  const open = (...channels: string[]) =>
    getPayMethods(channels).flatMap(({ value, disabled }) => (disabled ? [] : value))
  // Both expectations hold for the platform `App`: `wx_lite` and `alipay_wap` open nothing there,
  // and `apple` has no channel at all.
  expect(open('wx_app', 'alipay_app', 'wallet')).toEqual(['wechat', 'alipay', 'wallet'])
  expect(open('wx_lite', 'alipay_wap', 'apple', 'mock')).toEqual(['mock'])
})

test.each([
  ['wallet', opened(), '', 'success', undefined],
  ['wallet', { code: 400, msg: '余额不足', data: null }, '', undefined, undefined],
  ['wechat', opened('{}'), 'requestPayment:fail cancel', undefined, '支付已手动取消'],
  ['wechat', opened('{}'), 'requestPayment:fail busy', 'fail', '支付失败：requestPayment:fail busy'],
  ['alipay', opened('a=1'), 'requestPayment:fail [paymentAlipay:62001]user cancel', undefined, '支付已手动取消'],
  ['alipay', opened('a=1'), 'requestPayment:fail cancel', 'fail', undefined],
])('%s, answered %o and "%s", ends with %s', async (method, reply, trouble, payState, told) => {
  app.submitOrder.mockResolvedValue(reply)
  device.requestPayment.mockResolvedValue(trouble)
  expect(await new MallPay(method, 'goods', 5).done).toBe(payState !== undefined)
  // Without a redirect `lastCall` is undefined, which equals the undefined `payState` of that row.
  expect(app.redirect.mock.lastCall?.[1]).toEqual(payState && { id: 5, orderType: 'goods', payState })
  expect(device.toast.mock.lastCall?.[0]).toBe(told)
})

test('whoever has left the cashier isn’t led away from where he is', async () => {
  app.submitOrder.mockResolvedValue(opened())
  for (const top of [
    { route: 'pages/chat/index', query: {} },
    { ...cashier, query: { id: '6' } },
  ]) {
    // The last page is the top one: first another route, then the cashier of another order.
    app.pages.mockReturnValue([cashier, top])
    await new MallPay('wallet', 'goods', 5).done
  }
  expect(app.redirect).not.toHaveBeenCalled()
})

test('the payment service gets its words whatever they were spelt like', async () => {
  app.submitOrder.mockResolvedValue(opened('{"noncestr":"n","timestamp":"1","packageValue":"p"}'))
  device.requestPayment.mockResolvedValue('')
  await new MallPay('wechat', 'goods', 5).done
  expect(device.requestPayment).toHaveBeenCalledWith(
    'wxpay',
    expect.objectContaining({ nonceStr: 'n', timeStamp: '1', package: 'p' }),
  )
})
