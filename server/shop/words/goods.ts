/*
 * Prints the shop's goods with their variants, and changes prices, stock and whether goods are on
 * sale. Typed amounts are checked by pieces and price before anything is written. change then
 * finds the variant, hands the new values to changeSku and answers with the goods read anew, so
 * the shop sees what was stored.
 */
import { onSale, variantText } from '#core/goods'
import { readFen, yuanText } from '#core/money'
import { sql } from '../../database'
import { skus, spus } from '../../modules/spu'
import type { Owner } from '../../owner'
import { refuse } from '../../refusal'
import { changeSku } from '../stock'
import type { Words } from '../words'
import { pricesBeside } from './offer'

function aboutGoods(house: Owner, id: number) {
  const { name, status, salesCount } = spus.first(house, sql`id = ${id}`) ?? refuse(`没有商品 ${id}`)
  const variants = skus.find(house, { spuId: id }).map(({ id, properties, price, marketPrice, stock }) => {
    const variant = [`  规格 ${id}`, variantText(properties), yuanText(price / 100)].filter(Boolean).join(' ')
    // A struck price shows only when it is above the price, so a marketPrice of 0 prints nothing.
    return `${variant}${marketPrice > price ? `，划线价 ${yuanText(marketPrice / 100)}` : ''}，库存 ${stock}`
  })
  return [`商品 ${id} ${name}，${status === onSale ? '在售' : '已下架'}，已售 ${salesCount}`, ...variants]
}

function change(house: Owner, id: string, changes: Parameters<typeof changeSku>[2]) {
  const { spuId } = skus.first(house, sql`id = ${id}`) ?? refuse(`没有规格 ${id}`)
  changeSku(house, Number(id), changes)
  return aboutGoods(house, spuId)
}

function put(house: Owner, id: string, status: 0 | 1) {
  // Called only for its refusal: unknown goods stop here, before the update.
  aboutGoods(house, Number(id))
  spus.update(house, Number(id), { status })
  return aboutGoods(house, Number(id))
}

/** Neither may ever be below 0. */
const pieces = (text: string) => (/^\d{1,6}$/.test(text) ? Number(text) : refuse('件数应是 0 到 999999 的整数'))
/**
 * The || refuses 0 too, since it is falsy.
 */
const price = (text: string) => readFen(text) || refuse('价格应大于 0，最多两位小数')

function changePrice(house: Owner, id: string, yuan: string, struck: string) {
  const fen = price(yuan)
  // The 0 is never written: without a struck price, marketPrice is left out of the change and the
  // stored one stays. Prices of 50 and 80 are stored as 5000 and 8000 fen, while 80 and 50 are
  // refused before anything changes. Equal prices pass.
  const marketPrice = struck ? price(struck) : 0
  if (struck && marketPrice < fen) refuse('划线价不能低于价格')
  const goods = change(house, id, { price: fen, ...(struck && { marketPrice }) })
  const offers = pricesBeside(house, Number(id))
  return [...goods, ...(offers.length ? ['这个规格在这些活动里另有价格，没有跟着改：', ...offers] : [])]
}

export default {
  words: {
    goods: {
      does: '列出商品、规格、价格和库存',
      run: house => spus.find(house, {}, { order: sql`id` }).flatMap(({ id }) => aboutGoods(house, id)),
    },
    price: {
      asks: '<规格号> <元> [划线价]',
      does: '改价格，也可以改划掉的原价',
      run: changePrice,
    },
    stock: {
      asks: '<规格号> <件数>',
      does: '改库存',
      run: (house, id, count) => change(house, id, { stock: pieces(count) }),
    },
    on: { asks: '<商品号>', does: '上架', run: (house, id) => put(house, id, onSale) },
    off: { asks: '<商品号>', does: '下架', run: (house, id) => put(house, id, 0) },
  },
} satisfies Words
