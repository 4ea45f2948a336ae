// What the shop sells. Amounts are whole fen.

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
  /** Pieces that were paid for and not refunded. */
  salesCount: number
  skus?: Sku[]
}

export const onSale = 1

export const deliveryTypes = { express: 1, pickUp: 2 } as const
export type DeliveryType = (typeof deliveryTypes)[keyof typeof deliveryTypes]

/** "红 大" */
export const variantText = (properties: readonly Pick<Property, 'valueName'>[]) =>
  properties.map(({ valueName }) => valueName).join(' ')
