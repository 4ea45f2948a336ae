import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { useCartStore } from './cart'

const calls = vi.hoisted(() => ({ getCartList: vi.fn(), updateCartCount: vi.fn(), addCart: vi.fn() }))
vi.mock('@/marlo/api/trade/cart', () => ({ CartApi: calls }))

const line = (id: number, selected: boolean, count = 1) => ({ id, selected, count, sku: { price: 250 } })
const answer = (...validList: object[]) => ({ code: 0, data: { validList, invalidList: [line(9, true)] } })

beforeEach(() => setActivePinia(createPinia()))

test('what can’t be bought counts only while lines are chosen to be deleted', async () => {
  const cart = useCartStore()
  calls.getCartList.mockResolvedValue(answer(line(1, true, 3), line(2, false)))
  await cart.getList()
  expect(cart).toMatchObject({ selectedIds: [1], isAllSelected: false, totalPriceSelected: 750 })
  cart.onChangeEditMode(true)
  await vi.waitFor(() => expect(cart).toMatchObject({ selectedIds: [1, 9], totalPriceSelected: 1000 }))
})

test('the newest answer counts, also after a refusal, and none that is older than a new count or an emptied cart', async () => {
  const cart = useCartStore()
  let late = (_reply: object) => {}
  const later = () => calls.getCartList.mockReturnValueOnce(new Promise(resolve => (late = resolve)))
  later()
  const first = cart.getList()
  calls.getCartList.mockResolvedValueOnce(answer(line(2, true)))
  calls.updateCartCount.mockResolvedValueOnce({ code: 500 })
  expect(await cart.update({ goods_id: 2, goods_num: 5 })).toBe(true)
  late(answer())
  await first
  expect(cart.selectedIds).toEqual([2])

  // the next tap on "+" counts from what is shown
  later()
  const older = cart.getList()
  calls.updateCartCount.mockReturnValueOnce(new Promise(() => {}))
  void cart.update({ goods_id: 2, goods_num: 3 })
  late(answer(line(3, true)))
  await older
  expect(cart.selectedIds).toEqual([2])

  later()
  const last = cart.getList()
  cart.emptyList()
  late(answer(line(1, true)))
  await last
  expect(cart.list).toEqual([])
})

test('what was added without an answer counts once when it is added again, and anew once the cart was seen', async () => {
  const cart = useCartStore()
  calls.addCart.mockResolvedValue(false)
  calls.getCartList.mockResolvedValue(answer())
  const add = () => cart.add({ id: 5, goods_num: 1 })
  for (const tap of [add, add, cart.getList, add]) await tap()
  const [first, again, anew] = calls.addCart.mock.calls.map(([, { changeId }]) => changeId)
  expect([again === first, anew === first]).toEqual([true, false])
})
