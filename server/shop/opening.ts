// A server that starts without a shop gets one. What the shop changes afterwards stays.
import { type DiyBlock, homePage } from '#core/diyPage'
import { deliveryTypes, onSale } from '#core/goods'
import { categories } from '../modules/category'
import { diyPages } from '../modules/diyPage'
import { pickUpStores } from '../modules/pickUpStore'
import { skus, spus } from '../modules/spu'
import type { Owner } from '../owner'
import { type Article, assortment, stores } from './assortment'
import { startDiscount } from './discounts'
import { openOffers } from './offers'
import { pictureOf } from './pictures'
import { startActivities } from './specials'
import { changeSku } from './stock'

/** Every variant that the choices make, with what it adds to the price. */
const variantsOf = ({ choices = {} }: Article) =>
  Object.entries(choices).reduce(
    (made, [propertyName, values]) =>
      made.flatMap(({ properties, more }) =>
        Object.entries(values).map(([valueName, yuan]) => ({
          properties: [...properties, { propertyName, valueName }],
          more: more + yuan,
        })),
      ),
    [{ properties: [] as { propertyName: string; valueName: string }[], more: 0 }],
  )

function sell(house: Owner, categoryId: number, article: Article) {
  const { name, introduction, picture, price, stock = 60, status = onSale, discount = 0 } = article
  const spuId = spus.create(house, {
    name,
    introduction,
    description: `<p>${introduction}。</p><p>图片为示意图。</p>`,
    picUrl: pictureOf(picture),
    sliderPicUrls: [pictureOf(picture), pictureOf(`${picture}-2`)],
    categoryId,
    status,
    deliveryTypes: article.deliveryTypes ?? Object.values(deliveryTypes),
  })
  // An article without choices still gets one variant, with no properties and nothing added to its
  // price. Choices multiply: two with 2 and 3 values make 6 variants.
  for (const { properties, more } of variantsOf(article)) {
    const skuId = skus.create(house, { spuId, properties })
    // The assortment is priced in yuan and the records in fen: 25 and 4 more make 2900. A discount
    // is the percentage taken off, so 15 leaves 2465.
    const fen = (price + more) * 100
    changeSku(house, skuId, { price: fen, marketPrice: fen, stock })
    if (discount) startDiscount(house, skuId, Math.round(fen * (1 - discount / 100)))
  }
  // Hands on the second of the two slider pictures, which the carousel on the home page shows.
  return { spuId, picture: pictureOf(`${picture}-2`), name, discount }
}

function homeOf(sold: ReturnType<typeof sell>[]): DiyBlock[] {
  // These are places in the order of the assortment, so it must hold at least 17 articles; with
  // fewer, opening the shop fails here.
  const shown = [0, 6, 16].map(i => sold[i]!)
  const items = shown.map(({ spuId, picture, name }) => ({
    picUrl: picture,
    title: name,
    url: `/pages/goods/index?id=${spuId}`,
  }))
  const ids = sold.filter(({ discount }) => discount).map(({ spuId }) => spuId)
  return [
    { id: 'search', property: { placeholder: '搜索商品' } },
    { id: 'carousel', property: { items } },
    { id: 'menu', property: {} },
    { id: 'categories', property: {} },
    { id: 'title', property: { title: '精选好物' } },
    { id: 'goods', property: { ids } },
    { id: 'title', property: { title: '新品', url: '/pages/goods/list' } },
    { id: 'goods', property: { count: 8 } },
  ]
}

function openStores(house: Owner) {
  if (pickUpStores.first(house)) return
  for (const { logo, ...store } of stores) pickUpStores.create(house, { ...store, logo: pictureOf(logo) })
}

function openShelves(house: Owner) {
  // Goods or categories alone are enough to leave the shelves as they are, so what the shop has
  // removed isn't put back at the next start.
  if (spus.first(house) || categories.first(house)) return
  // All or nothing: half-filled shelves would pass the check above at the next start and never be
  // completed.
  house.db.transaction(() => {
    const sold = Object.entries(assortment).flatMap(([name, below]) => {
      const [[first] = []] = Object.values(below)
      // A category borrows the picture of the first article below it, so each needs one to begin
      // with.
      const parentId = categories.create(house, { name, picUrl: pictureOf(first!.picture) })
      return Object.entries(below).flatMap(([name, articles]) => {
        const categoryId = categories.create(house, { parentId, name, picUrl: pictureOf(articles[0]!.picture) })
        return articles.map(article => sell(house, categoryId, article))
      })
    })
    const home = { name: '商城', property: { page: {}, navigationBar: {}, components: homeOf(sold) } }
    // The page goes in under a number that is set beforehand, and its times are given along with
    // it.
    diyPages.insert(house, { id: homePage, ...home, createTime: house.now, updateTime: house.now })
  })
}

/**
 * The shelves come before the offers, which look up goods and categories by name and would find
 * none. Stores, shelves and offers each check for themselves whether there is something already,
 * so this can run at every start. Each step is a transaction of its own: if a later one fails, the
 * earlier ones stay.
 */
export function openShop(house: Owner) {
  house.db.transaction(() => openStores(house))
  openShelves(house)
  house.db.transaction(() => startActivities(house))
  house.db.transaction(() => openOffers(house))
}
