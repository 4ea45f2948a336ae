import { computed, shallowRef, watch } from 'vue'
import type { MembersOrder } from '#core/order'
import type { PickUpStore } from '#core/pickUpStore'
import { PayOrderApi } from '@/marlo/api/pay/order'
import { DeliveryApi } from '@/marlo/api/trade/delivery'
import { TradeOrderApi } from '@/marlo/api/trade/order'
import { leavePage } from '@/marlo/page/leave'
import { useOnlineRecord } from '@/marlo/page/online'
import { dataFrom, recordFrom } from '@/marlo/store/answers'
import { useOrderStore } from '@/marlo/store/order'
import { usePage } from '@/phone/hooks'

/** The order that the page's address names, with the store where it is fetched. */
export function useShownOrder() {
  const page = usePage()
  const { id, payOrderNo } = page.query
  /** An order may be called by the number of its payment. */
  async function idOfOrder() {
    if (id || !payOrderNo) return id ?? 0
    return (await recordFrom(PayOrderApi.getOrder(undefined, undefined, payOrderNo)))?.merchantOrderId ?? 0
  }
  const { record, state, reload } = useOnlineRecord<MembersOrder>(
    async how => TradeOrderApi.getOrderDetail(await idOfOrder(), undefined, how),
    { standsOn: ['order', 'orderItem', 'combinationGroup'] },
  )
  watch(
    () => record.value === null && page.shown,
    isGone => isGone && leavePage('/pages/order/list'),
  )

  const { find, note, forget } = useOrderStore()
  /** Until the server has told it, as this device last saw it: whoever fetches it may have no network. */
  const known = computed(() => (record.value === undefined ? find(id) : undefined))
  const order = computed(() => record.value ?? known.value)
  const told = shallowRef<PickUpStore>()
  const store = computed(() => told.value ?? known.value?.store ?? null)
  watch(record, async order => {
    if (!order) return forget(id)
    if (order.pickUpStoreId && !told.value) {
      const answer = await dataFrom(DeliveryApi.getDeliveryPickUpStore(order.pickUpStoreId))
      told.value = (answer as PickUpStore | null) ?? undefined
    }
    await note([{ ...order, ...(told.value && { store: told.value }) }])
  })
  return { order, store, state, reload }
}
