/*
 * Reads products by ids, page or single id, and their settlement data from the trade side. Errors
 * aren't shown, so callers have to look at the answer.
 */
import { fields, get } from '../table'

export const SpuApi = {
  getSpuListByIds: get('/product/spu/list-by-ids', { query: ['ids'], loading: false, silent: true }),
  getSettlementProduct: get('/trade/order/settlement-product', { query: ['spuIds'], loading: false, silent: true }),
  getSpuPage: get('/product/spu/page', { query: fields, loading: false, silent: true }),
  getSpuDetail: get('/product/spu/get-detail', { query: ['id'], loading: false, silent: true }),
}

export default SpuApi
