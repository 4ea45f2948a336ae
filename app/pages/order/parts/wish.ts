// What somebody is about to order, and what the shop wants for it.
import { reactive, ref, shallowRef } from 'vue'
import type { Address } from '#core/address'
import { type DeliveryType, deliveryTypes } from '#core/goods'
import { isReceiverName } from '#core/order'
import type { PickUpStore } from '#core/pickUpStore'
import { isMobile } from '#core/session'
import type { Settlement } from '#core/settlement'
import { fieldsOf, isOk, listOf, parseJson } from '#core/value'
import { TradeOrderApi } from '@/marlo/api/trade/order'
import { isAnswered } from '@/marlo/offline/delivery'
import type { CallOptions } from '@/marlo/request'

/** What the page that leads here hands over. */
interface Payload {
  items: { skuId: number; count: number; cartId?: number; categoryId?: number }[]
  combinationActivityId?: number
  combinationHeadId?: number | null
  seckillActivityId?: number
  pointActivityId?: number
}
/** Nothing, where an address was cut or changed. */
export function readPayload(data: string | undefined): Payload | undefined {
  const read = fieldsOf(parseJson(data))
  return listOf(read.items).length ? (read as unknown as Payload) : undefined
}

/** How it gets to its buyer. */
export interface Delivery {
  deliveryType?: DeliveryType | undefined
  addressInfo: Partial<Address>
  pickUpInfo: Partial<PickUpStore>
  receiverName: string
  receiverMobile: string
  /** Whether the shop has stores. */
  isPickUp: boolean
}

/** What is missing for an order; nothing when it can go out. */
export function deliveryFault({ deliveryType, addressInfo, pickUpInfo, receiverName, receiverMobile }: Delivery) {
  if (deliveryType === deliveryTypes.express) return addressInfo.id ? undefined : '请选择收货地址'
  if (deliveryType !== deliveryTypes.pickUp) return undefined
  if (!pickUpInfo.id) return '请选择自提门店地址'
  if (!receiverName || !receiverMobile) return '请填写联系人或联系人电话'
  if (!isReceiverName(receiverName)) return '请填写您的真实姓名'
  if (!isMobile(receiverMobile)) return '请填写正确的手机号'
}

/** `state` tells whether the price shown is that of what is chosen now. */
export function useWish(payload: Payload) {
  const wish = reactive({ ...payload, remark: '', couponId: 0, pointStatus: false })
  const delivery = ref<Delivery>({
    addressInfo: {},
    pickUpInfo: {},
    receiverName: '',
    receiverMobile: '',
    isPickUp: true,
  })
  const settlement = shallowRef<Settlement>()
  const state = ref<'loading' | 'ready' | 'error'>('loading')
  /** Why it can't be worked out. `isRefused`: the shop said so. */
  const trouble = ref('')
  const isRefused = ref(false)

  /** What the shop is asked, and told. */
  function order() {
    const { items, couponId, remark, pointStatus, ...activity } = wish
    const { deliveryType, addressInfo, pickUpInfo, receiverName, receiverMobile } = delivery.value
    const { combinationActivityId, combinationHeadId, seckillActivityId, pointActivityId } = activity
    return {
      ...{ items, couponId, remark, deliveryType, addressId: addressInfo.id, pickUpStoreId: pickUpInfo.id },
      ...{ receiverName, receiverMobile, pointStatus },
      ...{ combinationActivityId, combinationHeadId, seckillActivityId, pointActivityId },
    }
  }

  let latest = 0
  /** Answers whether the shop refused. */
  async function settle(options: CallOptions = {}) {
    const turn = ++latest
    state.value = 'loading'
    const { remark: _, ...asked } = order()
    const reply = await TradeOrderApi.settlementOrder(asked, { isUncovered: true, ...options })
    if (turn !== latest) return false // something else was chosen meanwhile
    state.value = isOk(reply) ? 'ready' : 'error'
    isRefused.value = isAnswered(reply) && !isOk(reply)
    trouble.value = reply ? reply.msg : '请检查网络后再试'
    if (!isOk(reply)) return reply !== false
    settlement.value = reply.data
    delivery.value = { ...delivery.value, addressInfo: reply.data.address ?? {} }
    return false
  }

  /** By express if that goes, else fetched. Only a refusal leads on, and only the last one is told. */
  async function begin() {
    const { express, pickUp } = deliveryTypes
    const types = [express, ...(delivery.value.isPickUp ? [pickUp] : []), undefined]
    for (const [i, deliveryType] of types.entries()) {
      delivery.value = { ...delivery.value, deliveryType }
      if (!(await settle({ silent: i < types.length - 1 }))) return
    }
  }

  let isChosen = false
  /** The price follows what was chosen. */
  function choose(next: Delivery) {
    const { deliveryType, addressInfo } = delivery.value
    delivery.value = next
    if (next.deliveryType === deliveryType && next.addressInfo.id === addressInfo.id) return
    isChosen = true
    void settle()
  }
  const load = () => (isChosen || settlement.value ? settle() : begin())

  return { wish, delivery, settlement, state, trouble, isRefused, order, settle, choose, load }
}
