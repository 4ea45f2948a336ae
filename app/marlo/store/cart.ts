import { defineStore } from 'pinia'
import type { CartItem } from '#core/cart'
import { type Envelope, isOk } from '#core/value'
import { CartApi } from '@/marlo/api/trade/cart'
import type { ChosenSku } from '@/marlo/components/m-select-sku/chosen'
import { OneWrite } from './one-write'

/** Rises with each question for the cart, and each new count: an answer to an older question is old itself. */
let latest = 0
/** Where its answer got lost, the same again is the same one: until the cart has told whether it is in there. */
let adding = new OneWrite()

/** The shop's cart as the server last told it: each change goes there first. */
export const useCartStore = defineStore('cart', {
  state: () => ({
    list: [] as CartItem[],
    newList: [] as CartItem[],
    selectedIds: [] as number[],
    isAllSelected: false,
    totalPriceSelected: 0,
    editMode: false,
  }),
  actions: {
    /** Answers whether the server told it. */
    async getList() {
      const turn = ++latest
      const reply = await CartApi.getCartList()
      if (turn !== latest) return true
      if (!isOk(reply)) return false
      adding = new OneWrite()
      const { validList, invalidList } = reply.data as Record<'validList' | 'invalidList', CartItem[]>
      this.list = [...validList, ...invalidList]
      this.newList = validList
      const counted = this.editMode ? this.list : this.newList
      const selected = counted.filter(item => item.selected)
      this.selectedIds = selected.map(item => item.id)
      this.isAllSelected = selected.length === counted.length
      this.totalPriceSelected = selected.reduce((sum, item) => sum + item.count * item.sku.price, 0)
      return true
    },
    async reloadAfter(write: Promise<Envelope | false>) {
      const isDone = isOk(await write)
      if (isDone) await this.getList()
      return isDone
    },
    onChangeEditMode(flag: boolean) {
      this.editMode = flag
      this.selectedIds = []
      void this.getList()
    },
    add({ id, goods_num }: ChosenSku) {
      return this.reloadAfter(adding.send(CartApi.addCart, { skuId: id, count: goods_num }))
    },
    /** Loads also after a refusal: what is left may have changed. An answer on its way may not know the new count. */
    async update({ goods_id, goods_num }: { goods_id: number; goods_num: number }) {
      latest++
      await CartApi.updateCartCount({ id: goods_id, count: goods_num })
      return this.getList()
    },
    delete(ids: number | number[]) {
      return this.reloadAfter(CartApi.deleteCart([ids].flat().join(',')))
    },
    selectSingle(id: number) {
      return this.reloadAfter(CartApi.updateCartSelected({ ids: [id], selected: !this.selectedIds.includes(id) }))
    },
    selectAll(flag: boolean) {
      return this.reloadAfter(CartApi.updateCartSelected({ ids: this.list.map(({ id }) => id), selected: flag }))
    },
    emptyList() {
      latest++
      this.list = []
      this.selectedIds = []
      this.isAllSelected = true
      this.totalPriceSelected = 0
    },
  },
})

export default useCartStore
