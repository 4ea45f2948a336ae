import type { SkuNow } from '#core/goods'

/** What the variant popup tells: nothing yet, or a variant with its count, under both names that pages know. */
export type ChosenSku = Partial<SkuNow> & { goods_num?: number; count?: number; goods_sku_text?: string }
