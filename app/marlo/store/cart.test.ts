/*
 * Checks the cart store against a mocked `CartApi`, above all what it shows while changes wait for
 * their answers. Before each test a fresh store loads two lines that can be bought and one that
 * can't. `late` holds an answer back, so a test decides the order in which answers arrive.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { useCartStore } from './cart'

/**
 * Hoisted, because `vi.mock` is moved above the imports and needs these to exist by then.
 */
const calls = vi.hoisted(() => ({
  getCartList: vi.fn(),
  updateCartCount: vi.fn(),
  updateCartSelected: vi.fn(),
  deleteCart: vi.fn(),
}))
vi.mock('@/marlo/api/trade/cart', () => ({ CartApi: calls }))

const line = (id: number, selected: boolean, count = 1) => ({ id, selected, count, sku: { price: 250 } })
const answer = (...validList: object[]) => ({ code: 0, data: { validList, invalidList: [line(9, true)] } })
/** The call is answered when the test says so. */
function late(call: (typeof calls)[keyof typeof calls]) {
  // The promise puts its own `resolve` here as soon as it is made.
  let arrive = (_reply: object) => {}
  call.mockReturnValueOnce(new Promise(resolve => (arrive = resolve)))
  return (reply: object) => arrive(reply)
}
const counts = () => useCartStore().list.map(({ count }) => count)

beforeEach(async () => {
  setActivePinia(createPinia())
  // The reset also drops one-time answers that a test left unused; `getCartList` gets its own
  // answer after it.
  for (const call of Object.values(calls)) call.mockReset().mockResolvedValue({ code: 0 })
  calls.getCartList.mockResolvedValue(answer(line(1, true, 8), line(2, false)))
  await useCartStore().getList()
})

test('what can’t be bought counts neither as ticked nor in the sum', () => {
  expect(useCartStore()).toMatchObject({ selectedIds: [1], isAllSelected: false, totalPriceSelected: 2000 })
})

test('each tap shows at once, whatever the server last told, and the newest count is what it hears last', async () => {
  const cart = useCartStore()
  const tellFirst = late(calls.updateCartCount)
  const tellOldList = late(calls.getCartList)
  void cart.getList()
  // 7 is sent at once and can't be taken back. 6 and 5 are each replaced while they wait, so only
  // 4 follows.
  for (const goods_num of [7, 6, 5, 4]) void cart.update({ goods_id: 1, goods_num })
  void cart.selectSingle(2)
  void cart.selectSingle(2)
  const sent = cart.selectSingle(2)
  // The old list still says 8 and unticked; the waiting changes are laid over it again.
  tellOldList(answer(line(1, true, 8), line(2, false)))
  await Promise.resolve()
  expect(cart).toMatchObject({ selectedIds: [1, 2], isAllSelected: true, totalPriceSelected: 1250 })
  calls.getCartList.mockResolvedValue(answer(line(1, true, 4), line(2, true)))
  tellFirst({ code: 0 })
  expect(await sent).toBe(true)
  expect(calls.updateCartCount.mock.calls).toEqual([[{ id: 1, count: 7 }], [{ id: 1, count: 4 }]])
  expect(calls.updateCartSelected).toHaveBeenLastCalledWith({ ids: [2], selected: true })
  expect(counts()).toEqual([4, 1, 1])
})

test('what isn’t taken is shown no longer, with and without a network', async () => {
  const cart = useCartStore()
  for (const reply of [{ code: 500 }, false]) {
    calls.updateCartCount.mockResolvedValueOnce(reply)
    calls.deleteCart.mockResolvedValueOnce(reply)
    // The reload after a refusal fails too, so the old lines must come from the store itself.
    calls.getCartList.mockResolvedValue(false)
    void cart.update({ goods_id: 1, goods_num: 9 })
    const sent = cart.delete([2, 9])
    expect(counts()).toEqual([9])
    expect(await sent).toBe(false)
    expect(counts()).toEqual([8, 1, 1])
  }
})

test('who signs out while a tap is on its way leaves an empty cart, and isn’t asked to sign in', async () => {
  const cart = useCartStore()
  const arrive = late(calls.updateCartCount)
  const sent = cart.update({ goods_id: 1, goods_num: 7 })
  // Forgets the load made before the test, so that only a new one would count.
  calls.getCartList.mockClear()
  cart.emptyList()
  arrive({ code: 0 })
  await sent
  expect(cart.list).toEqual([])
  expect(calls.getCartList).not.toHaveBeenCalled()
})
