/*
 * Answers which flash sales and group purchases of a goods are running, as one list with the flash
 * sales first. Both are checked against the same moment of the house.
 */
import { isRunning, runAt } from '#core/activity'
import type { PromotionActivity } from '#core/goods'
import { orderTypes } from '#core/order'
import { slotOn } from '#core/seckill'
import { sql } from '../database'
import { id } from '../fields'
import { routes } from '../routes'
import { combinations } from '../shop/combinations'
import { seckillsNow, slotOf } from '../shop/seckills'

export default routes('/promotion/activity', {
  /** What a goods takes part in just now. */
  'GET /list-by-spu-id': {
    open: true,
    query: { spuId: id },
    run({ house, query }): PromotionActivity[] {
      const { at } = house
      // A flash sale also depends on its slot of the day, so the slot is placed on today's date
      // before its time is compared.
      const flash = seckillsNow(house, sql`spuId = ${query.spuId}`).filter(each =>
        isRunning(slotOn(at, slotOf(house, each)), at),
      )
      const groupBuys = combinations.find(house, query).filter(each => isRunning(runAt(each, at), at))
      return [
        ...flash.map(({ id, name }) => ({ id, name, type: orderTypes.seckill })),
        ...groupBuys.map(({ id, name }) => ({ id, name, type: orderTypes.combination })),
      ]
    },
  },
})
