/*
 * Lists the promotions that a product, given by `spuId`, takes part in.
 */
import { get } from '../table'

export const PromotionActivityApi = {
  getActivityListBySpuId: get('/promotion/activity/list-by-spu-id', { query: ['spuId'] }),
}

export default PromotionActivityApi
