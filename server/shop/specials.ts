// The activities that the shop starts with. They begin anew by themselves: their pages are never empty.
import { slotOn } from '#core/seckill'
import { skus, spus } from '../modules/spu'
import type { Owner } from '../owner'
import { combinations } from './combinations'
import { pointActivities } from './pointGoods'
import { seckills, slots } from './seckills'

const day = 86_400_000

/** Each slot with its goods, and what they cost of their price, in percent. */
const flashSales: [from: string, to: string, goods: Record<string, number>][] = [
  ['00:00', '08:00', { 布面横线笔记本: 60, 桌面周历: 50 }],
  ['08:00', '12:00', { 双层玻璃随行杯: 60, 原木铅笔十二支: 60 }],
  ['12:00', '16:00', { 手作汤碗: 50, 帆布购物袋: 60 }],
  ['16:00', '20:00', { 自动折叠伞: 60, 五号软式排球: 70 }],
  ['20:00', '24:00', { 护眼书桌台灯: 70, 四季花种礼盒: 50 }],
]
/**
 * How many people make a group, and what each pays of the price, in percent.
 */
const groupBuys: Record<string, { userSize: number; percent: number }> = {
  轻量双肩包: { userSize: 2, percent: 75 },
  重磅纯棉短袖: { userSize: 2, percent: 80 },
  包胶哑铃一对: { userSize: 3, percent: 70 },
  双人露营帐篷: { userSize: 5, percent: 60 },
}
/** In points and yuan. Two weeks of signing in are enough for the first. */
const forPoints: Record<string, [point: number, yuan: number]> = {
  桌面小绿植: [60, 0],
  木柄小园艺铲: [120, 0],
  布面横线笔记本: [100, 9],
  手作汤碗: [200, 12],
  入门练字钢笔: [500, 0],
}

/** Goods that the shop still has under this name. */
function goodsOf(house: Owner, name: string) {
  // Goods that are gone or renamed give an empty list, so the loops below pass over them instead
  // of failing.
  const spu = spus.first(house, { name })
  return spu
    ? [{ spuId: spu.id, picture: spu.sliderPicUrls.at(-1) ?? spu.picUrl, skus: skus.find(house, { spuId: spu.id }) }]
    : []
}
/**
 * Rounds to whole yuan, with prices in fen: 60 percent of 2500 is 15 yuan, so 1500, and 70 percent
 * of 1990 is 13.93 yuan, so 1400.
 */
const part = (price: number, percent: number) => Math.round((price * percent) / 10_000) * 100

/**
 * Looks up the goods first, since the slot shows their pictures, and makes the slot before its
 * sales, which need its id. A slot is made even if none of its goods are found.
 */
function startFlashSales(house: Owner) {
  for (const [startTime, endTime, goods] of flashSales) {
    const found = Object.entries(goods).flatMap(([name, percent]) =>
      goodsOf(house, name).map(each => ({ ...each, name, percent })),
    )
    const sliderPicUrls = found.map(({ picture }) => picture)
    const configId = slots.create(house, { startTime, endTime, sliderPicUrls })
    for (const { spuId, skus, name, percent } of found)
      seckills.create(house, {
        name: `${name}秒杀`,
        spuId,
        configId,
        singleLimitCount: 2,
        totalLimitCount: 4,
        products: skus.map(({ id, price }) => ({ skuId: id, seckillPrice: part(price, percent), stock: 20, sold: 0 })),
      })
  }
}

/**
 * Does its work once for a shop: a slot that exists is the sign that it has run. Later starts
 * therefore neither double the activities nor undo what the shop has changed since.
 */
export function startActivities(house: Owner) {
  if (slots.first(house)) return
  startFlashSales(house)
  // A slot of the whole day is used just to find the moment when the shop's day began, so that the
  // rounds begin at its midnight.
  const { startTime } = slotOn(house.at, { startTime: '00:00', endTime: '24:00' })
  // The first round's bounds: 3 days for groups and 7 for points, begun today.
  const each = (days: number) => ({ startTime, endTime: startTime + days * day, isRenewed: true })
  for (const [name, { userSize, percent }] of Object.entries(groupBuys))
    for (const { spuId, skus } of goodsOf(house, name)) {
      const products = skus.map(({ id, price }) => ({ skuId: id, combinationPrice: part(price, percent) }))
      combinations.create(house, { name: `${name}${userSize}人团`, spuId, userSize, products, ...each(3) })
    }
  for (const [name, [point, yuan]] of Object.entries(forPoints))
    for (const { spuId, skus } of goodsOf(house, name)) {
      // The same terms hold for each variant, whatever its own price. Yuan become fen here: 100
      // points and 9 yuan are 100 and 900.
      const asked = { point, price: yuan * 100, stock: 20, sold: 0, count: 2 }
      const products = skus.map(({ id }) => ({ skuId: id, ...asked }))
      pointActivities.create(house, { name: `${name}积分兑换`, spuId, singleLimitCount: 2, products, ...each(7) })
    }
}
