import { defineStore } from 'pinia'
import { isOk } from '#core/value'
import { CartApi } from '@/marlo/api/trade/cart'

interface CartItem {
  id: number
  count: number
  selected: boolean
  sku: { price: number }
}

/** The shop's cart as the server last told it. */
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
    async getList() {
      const reply = await CartApi.getCartList()
      if (!isOk(reply)) return
      const { validList, invalidList } = reply.data as Record<'validList' | 'invalidList', CartItem[]>
      this.list = [...validList, ...invalidList]
      this.newList = validList
      const counted = this.editMode ? this.list : this.newList
      const selected = counted.filter(item => item.selected)
      this.selectedIds = selected.map(item => item.id)
      this.isAllSelected = selected.length === counted.length
      this.totalPriceSelected = selected.reduce((sum, item) => sum + item.count * item.sku.price, 0)
    },
    emptyList() {
      this.list = []
      this.selectedIds = []
      this.isAllSelected = true
      this.totalPriceSelected = 0
    },
  },
})

export default useCartStore
