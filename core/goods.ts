// What the shop sells. Amounts are whole fen.
import type { RewardActivity } from './coupon'

/** What makes a variant: "红" among the colours. */
export interface Property {
  propertyName: string
  valueName: string
}

/** One variant of a goods: what is priced, kept in stock and ordered. */
export interface Sku {
  id: number
  price: number
  marketPrice: number
  stock: number
  properties: Property[]
  /** What it costs alone, with its discount; only the detail of its goods tells that. */
  priceNow?: number
}

/** What a variant costs for a while. */
export interface Promotion {
  promotionId: number
  /** 4 is a time-limited discount. */
  promotionType: number
  promotionPrice: number
  /** Milliseconds; 0 is no end. */
  promotionEndTime: number
}
export interface SkuNow extends Sku, Partial<Promotion> {
  /** What an activity asks for it beside its price: points, and money with them. */
  point?: number
  pointPrice?: number
  /** So many are sold at once. */
  limitCount?: number | undefined
}

/** What goods cost now beside their own prices. */
export interface SettlementProduct {
  id: number
  skus: ({ id: number } & Promotion)[]
  rewardActivity?: RewardActivity
}

/** Something that goods take part in: 1 is a flash sale, 3 buying as a group. */
export interface PromotionActivity {
  id: number
  name: string
  type: number
}

export interface ProductCategory {
  id: number
  /** 0 at the top. */
  parentId: number
  name: string
  picUrl: string
}

/** One goods. */
export interface Spu {
  id: number
  name: string
  /** One line. */
  introduction: string
  /** HTML. */
  description: string
  picUrl: string
  sliderPicUrls: string[]
  categoryId: number
  /** 1 is on sale. */
  status: number
  deliveryTypes: DeliveryType[]
  /** These follow from its variants: the lowest price, and all that is left. */
  price: number
  marketPrice: number
  stock: number
  /** What its card in the shop shows; only the detail tells it. */
  priceNow?: number
  /** Pieces that were paid for and not refunded. */
  salesCount: number
  skus?: SkuNow[]
  /** Once it was asked what it costs now. */
  rewardActivity?: RewardActivity
}

/** What a buyer says of a goods, as everybody reads it. */
export interface ProductComment {
  id: number
  userAvatar: string
  userNickname: string
  /** 1 to 5. */
  scores: number
  content: string
  picUrls: string[]
  /** Milliseconds; 0 without a reply. */
  replyTime: number
  replyContent: string
}

export const onSale = 1

export const deliveryTypes = { express: 1, pickUp: 2 } as const
export type DeliveryType = (typeof deliveryTypes)[keyof typeof deliveryTypes]

/** Each two of them can be had in the same way. */
export const canGoTogether = (goods: readonly Pick<Spu, 'deliveryTypes'>[]) =>
  goods.every((one, i) =>
    goods.slice(i + 1).every(other => one.deliveryTypes.some(type => other.deliveryTypes.includes(type))),
  )

/** "红 大" */
export const variantText = (properties: readonly Pick<Property, 'valueName'>[]) =>
  properties.map(({ valueName }) => valueName).join(' ')

/** The goods with what their variants cost now. */
export const withPromotions = (spu: Spu, products: readonly SettlementProduct[]): Spu => {
  const { skus = [], rewardActivity } = products.find(({ id }) => id === spu.id) ?? {}
  return {
    ...spu,
    ...(rewardActivity && { rewardActivity }),
    skus: (spu.skus ?? []).map(sku => ({ ...sku, ...skus.find(({ id }) => id === sku.id) })),
  }
}

/** The variant that is to be had at the lowest promotion price; of several the last one. */
export const bestOffer = ({ skus = [] }: Pick<Spu, 'skus'>) =>
  skus
    .filter(({ stock, promotionPrice }) => stock > 0 && promotionPrice)
    .reduce<SkuNow | undefined>(
      (best, sku) => (best && best.promotionPrice! < sku.promotionPrice! ? best : sku),
      undefined,
    )

/** The categories that lie in this one, each with what lies in it; a category without its parent is left out. */
export type CategoryTree = ProductCategory & { children?: CategoryTree[] }
export const categoryTree = (all: readonly ProductCategory[], parentId = 0): CategoryTree[] =>
  all
    .filter(category => category.parentId === parentId)
    .map(category => {
      const children = categoryTree(all, category.id)
      return { ...category, ...(children.length && { children }) }
    })
