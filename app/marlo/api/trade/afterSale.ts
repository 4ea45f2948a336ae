/*
 * Maps the after-sale calls of the shop to their paths, from request to delivery. The log is
 * looked up by `afterSaleId`, the case itself by `id`.
 */
import { del, fields, get, post, put } from '../table'

export const AfterSaleApi = {
  getAfterSalePage: get('/trade/after-sale/page', { query: fields, loading: false }),
  createAfterSale: post('/trade/after-sale/create', { body: fields }),
  getAfterSale: get('/trade/after-sale/get', { query: ['id'] }),
  cancelAfterSale: del('/trade/after-sale/cancel', { query: ['id'] }),
  getAfterSaleLogList: get('/trade/after-sale-log/list', { query: ['afterSaleId'] }),
  deliveryAfterSale: put('/trade/after-sale/delivery', { body: fields }),
}

export default AfterSaleApi
