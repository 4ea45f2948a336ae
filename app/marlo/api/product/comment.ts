/*
 * Pages through a product's comments, showing neither an indicator nor errors.
 */
import { get } from '../table'

export const ProductCommentApi = {
  getCommentPage: get('/product/comment/page', {
    query: ['spuId', 'pageNo', 'pageSize', 'type'],
    loading: false,
    silent: true,
  }),
}

export default ProductCommentApi
