/*
 * Reads product categories, either all, without a loading indicator, or by ids.
 */
import { get } from '../table'

export const ProductCategoryApi = {
  getCategoryList: get('/product/category/list', { loading: false }),
  getCategoryListByIds: get('/product/category/list-by-ids', { query: ['ids'] }),
}

export default ProductCategoryApi
