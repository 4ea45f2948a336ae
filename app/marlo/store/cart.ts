import { defineStore } from 'pinia'
import { computed, shallowRef } from 'vue'
import type { CartItem } from '#core/cart'
import { type Envelope, isOk } from '#core/value'
import { CartApi } from '@/marlo/api/trade/cart'
import type { ChosenSku } from '@/marlo/components/m-select-sku/chosen'

/** What was done to some lines and has no answer yet. */
interface Change {
  ids: readonly number[]
  /** Nothing: they are taken out. */
  to?: Partial<Pick<CartItem, 'count' | 'selected'>>
  send(): Promise<Envelope | false>
}
type Lines = readonly CartItem[]

const changed = (lines: Lines, { ids, to }: Change): Lines =>
  lines.flatMap(line => (ids.includes(line.id) ? (to ? { ...line, ...to } : []) : line))

/**
 * The shop's cart as the server last told it, with what was done since: that shows at once, and is sent in its order. What
 * the server doesn't take is shown no longer.
 */
export const useCartStore = defineStore('cart', () => {
  const valid = shallowRef<Lines>([])
  const invalid = shallowRef<Lines>([])
  /** The first one is on its way. */
  const waiting = shallowRef<readonly Change[]>([])

  const newList = computed(() => waiting.value.reduce(changed, valid.value))
  const list = computed(() => [...newList.value, ...waiting.value.reduce(changed, invalid.value)])
  const selected = computed(() => newList.value.filter(line => line.selected))
  const selectedIds = computed(() => selected.value.map(({ id }) => id))

  /** Rises with each question for the cart, and each answer to a change: older lists may not know of it. */
  let latest = 0
  /** Answers whether the server told it. */
  async function getList() {
    const turn = ++latest
    const reply = await CartApi.getCartList()
    if (turn !== latest) return true
    if (!isOk(reply)) return false
    const { validList, invalidList } = reply.data as Record<'validList' | 'invalidList', CartItem[]>
    valid.value = validList
    invalid.value = invalidList
    return true
  }

  let sending: Promise<boolean> | undefined
  async function sendAll() {
    let isTaken = true
    for (let change = waiting.value[0]; change; change = waiting.value[0]) {
      const isDone = isOk(await change.send())
      isTaken &&= isDone
      if (change !== waiting.value[0]) continue // the cart was emptied meanwhile
      latest++
      if (isDone) {
        valid.value = changed(valid.value, change)
        invalid.value = changed(invalid.value, change)
      }
      waiting.value = waiting.value.slice(1)
    }
    sending = undefined
    if (list.value.length) void getList() // also after a refusal: what is left may have changed
    return isTaken
  }
  /** Answers whether the server took it, and all that waited with it. */
  function write(change: Change) {
    waiting.value = [...waiting.value, change]
    sending ??= sendAll()
    return sending
  }

  return {
    /** All lines; `newList` holds those that can be bought. */
    list,
    newList,
    selectedIds,
    isAllSelected: computed(() => selected.value.length === newList.value.length),
    totalPriceSelected: computed(() => selected.value.reduce((sum, { count, sku }) => sum + count * sku.price, 0)),
    /** Not all that is shown has been taken. */
    isSending: computed(() => waiting.value.length > 0),
    getList,
    /** Once nothing waits: whether the server took it all. */
    sent: () => sending ?? true,
    async add({ id, goods_num }: ChosenSku) {
      const isDone = isOk(await CartApi.addCart({ skuId: id, count: goods_num }))
      if (isDone) await getList()
      return isDone
    },
    update({ goods_id: id, goods_num: count }: { goods_id: number; goods_num: number }) {
      const isOld = ({ ids, to }: Change) => ids[0] === id && to?.count !== undefined
      waiting.value = waiting.value.filter((change, i) => i === 0 || !isOld(change))
      return write({ ids: [id], to: { count }, send: () => CartApi.updateCartCount({ id, count }) })
    },
    delete(lines: number | readonly number[]) {
      const ids = [lines].flat()
      return write({ ids, send: () => CartApi.deleteCart(ids.join(',')) })
    },
    selectSingle(id: number) {
      const to = { selected: !selectedIds.value.includes(id) }
      return write({ ids: [id], to, send: () => CartApi.updateCartSelected({ ids: [id], ...to }) })
    },
    selectAll(flag: boolean) {
      const ids = list.value.map(({ id }) => id)
      return write({ ids, to: { selected: flag }, send: () => CartApi.updateCartSelected({ ids, selected: flag }) })
    },
    emptyList() {
      latest++
      valid.value = []
      invalid.value = []
      waiting.value = []
    },
  }
})

export default useCartStore
