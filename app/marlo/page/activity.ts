import { shallowRef } from 'vue'
import { type Offer, offered } from '#core/activity'
import type { Spu } from '#core/goods'
import { type Envelope, isOk } from '#core/value'
import { SpuApi } from '@/marlo/api/product/spu'
import type { ChosenSku } from '@/marlo/components/m-select-sku/chosen'
import { isAnswered } from '@/marlo/offline/delivery'
import type { CallOptions } from '@/marlo/request'
import { router } from '@/marlo/router'
import { toast } from '@/phone/feedback'

/**
 * An activity and its goods, as it sells them: null where the server says that there are none. `load` answers `false` when
 * it couldn't be asked.
 */
export function useActivityGoods<Activity extends { spuId: number }>(
  ask: (how: CallOptions) => Promise<Envelope | false>,
  offersOf: (activity: Activity) => Offer[],
) {
  const activity = shallowRef<Activity | null>(null)
  const goods = shallowRef<Spu | null>(null)

  let latest = 0
  async function load() {
    const turn = ++latest
    const reply = await ask({ isUncovered: true, isKept: true })
    if (!isAnswered(reply)) return false
    const found = isOk(reply) ? (reply.data as Activity | null) : null
    const answer = found && (await SpuApi.getSpuDetail(found.spuId))
    if (answer !== null && !isAnswered(answer)) return false
    const spu = answer && isOk(answer) ? (answer.data as Spu | null) : null
    if (turn !== latest) return true
    activity.value = spu && found
    goods.value = found && spu && offered(spu, offersOf(found))
  }
  return { activity, goods, load }
}

/** Leads to the order: `{ seckillActivityId: 5 }` says what it buys from. Answers whether a variant was chosen. */
export function orderFrom(activity: object, { id: skuId, count }: ChosenSku) {
  if (!skuId) {
    toast('请选择商品规格')
    return false
  }
  const data = JSON.stringify({ order_type: 'goods', ...activity, items: [{ skuId, count }] })
  router.go('/pages/order/confirm', { data })
  return true
}
