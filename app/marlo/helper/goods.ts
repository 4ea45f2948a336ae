// Goods as the shop's lists and pages show them: with what their variants cost now.
import { type SettlementProduct, type Spu, withPromotions } from '#core/goods'
import { fenToYuan } from '#core/money'
import { type Envelope, fieldsOf, isOk, rowsOf } from '#core/value'
import { TradeOrderApi } from '@/marlo/api/trade/order'
import { dataFrom } from '@/marlo/store/answers'
import { shareHelper } from './share'
import { cdn } from './url'

/** Without an answer to that they stand at their list prices. */
export async function mergeSettlementPrices(goods: readonly Spu[]): Promise<Spu[]> {
  if (!goods.length) return []
  const ids = goods.map(({ id }) => id).join(',')
  const products = (await dataFrom(TradeOrderApi.getSettlementProduct(ids))) as SettlementProduct[] | null
  return goods.map(spu => withPromotions(spu, products ?? []))
}

/** An answer of goods, all of them or a page, with their prices now. */
export async function withPricesNow(answer: Promise<Envelope | false>) {
  const reply = await answer
  if (!isOk(reply)) return reply
  const list = await mergeSettlementPrices(rowsOf(reply.data) as Spu[])
  return { ...reply, data: { ...fieldsOf(reply.data), list } }
}

/** What is shared of goods that the shop sells or, under its own id and name, an activity. */
export function shareSale(
  page: string,
  { id, name: title, introduction: desc = '' }: { id: number; name: string; introduction?: string },
  { picUrl, price, marketPrice }: Spu,
  asked = fenToYuan(price),
) {
  const image = cdn(picUrl)
  return shareHelper.getShareInfo(
    { title, image, desc, params: { page, query: id } },
    { type: 'goods', title, image, price: asked, original_price: fenToYuan(marketPrice) },
  )
}
