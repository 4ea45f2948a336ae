/*
 * Mounts the payment result page over mocked order calls and fake timers, and reads its text while
 * it asks for the payment. `open` makes a page entry for order 5 and provides it to the view; a
 * test then moves the clock with `pass` and flips `page.shown` to play leaving and coming back.
 * Mocks are reset before each test, so each one sets its own reply for `getOrder` before it opens
 * the page.
 */
import { config, flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { newEntry, newPage, pageKey } from '@/phone/open-pages'

/**
 * Vitest lifts `vi.mock` above the imports, so what its factories use has to be lifted along with
 * it.
 */
const server = vi.hoisted(() => ({ getOrder: vi.fn(), getOrderDetail: vi.fn() }))
const dialog = vi.hoisted(() => vi.fn())
vi.mock('@/marlo/api/pay/order', () => ({ PayOrderApi: server }))
vi.mock('@/marlo/api/trade/order', () => ({ TradeOrderApi: server }))
vi.mock('@/marlo/helper/auth-guard', () => ({ requireLogin: async () => true }))
vi.mock('@/phone/feedback', () => ({ dialog }))
vi.mock('@/marlo/router', () => ({ router: {} }))

import Result from './result.vue'

// A shallow mount stubs child components; without this their slots, and the text in them, would
// not be rendered.
config.global.renderStubDefaultSlot = true
/** Shows what stands in it. */
const frame = defineComponent(
  (_, { slots }) =>
    () =>
      h('main', slots.default?.()),
)
/**
 * The price is in cents: 1250 is expected on the page as ￥12.50.
 */
const status = (status: number) => ({ code: 0, msg: '', data: { id: 5, status, price: 1250, merchantOrderId: 7 } })

function open(query = '') {
  const page = newPage(newEntry(`/pages/pay/result?id=5${query}`), Result, { title: '', pullDownRefresh: false })
  page.shown = true
  return {
    page,
    view: mount(Result, { shallow: true, global: { provide: { [pageKey]: page }, stubs: { MLayout: frame } } }),
  }
}
/**
 * The async variant also lets promises settle between timers, so a reply can start the next wait.
 */
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)

beforeEach(() => {
  vi.resetAllMocks()
  vi.useFakeTimers()
  server.getOrderDetail.mockResolvedValue(false)
})

test('in a tunnel it goes on asking; after five answers it asks whether it was paid, and keeps its result', async () => {
  server.getOrder.mockResolvedValue(false)
  const { page, view } = open()
  await pass(60)
  expect(view.text()).toContain('正在查询支付结果...')
  server.getOrder.mockResolvedValue(status(0))
  await pass(60)
  expect(view.text()).toContain('支付失败')
  expect(dialog).toHaveBeenCalledTimes(1)

  page.shown = false
  // Vue batches changes: flipped off and on in one tick, `shown` would look unchanged to a
  // watcher.
  await flushPromises()
  page.shown = true
  await pass(60)
  expect([view.text().includes('支付失败'), dialog.mock.calls.length]).toEqual([true, 1])
  server.getOrder.mockResolvedValue(status(10))
  page.shown = false
  await flushPromises()
  page.shown = true
  await pass(1)
  expect(view.text()).toContain('支付成功')
  expect(view.text()).toContain('￥12.50')
})

test('whoever has left is asked nothing', async () => {
  server.getOrder.mockResolvedValue(status(0))
  const { page } = open()
  await pass(3)
  page.shown = false
  await pass(60)
  expect(dialog).not.toHaveBeenCalled()
  // Counted only after a minute away, then compared a minute later, so a call still due on leaving
  // doesn't matter.
  const { length } = server.getOrder.mock.calls
  await pass(60)
  expect(server.getOrder.mock.calls).toHaveLength(length)
})

test.each([
  [status(30), '', '该订单已关闭'],
  [{ code: 0, msg: '', data: null }, '', '该订单已关闭'],
  [status(10), '&payState=fail', '支付失败'],
])('%o%s reads %s', async (reply, query, text) => {
  server.getOrder.mockResolvedValue(reply)
  const { view } = open(query)
  await pass(1)
  expect(view.text()).toContain(text)
})
