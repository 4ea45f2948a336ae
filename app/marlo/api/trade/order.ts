/*
 * Maps the calls of an order's life, from settlement through creation and receipt to the comment
 * on an item. The types given to `of` exist only for the compiler, so nothing here checks the
 * shape of a reply at run time.
 */
import type { Settlement } from '#core/settlement'
import { del, fields, get, of, post, put } from '../table'

/**
 * All but `getSettlementProduct` are marked `auth`. That one and `getOrderCount` are also the two
 * marked `silent`, both without `loading`.
 */
export const TradeOrderApi = {
  getSettlementProduct: get('/trade/order/settlement-product', { query: ['spuIds'], loading: false, silent: true }),
  settlementOrder: post('/trade/order/settlement', { body: fields, reply: of<Settlement>, auth: true, outcome: false }),
  /** Without anything to pay there is no `payOrderId`. */
  createOrder: post('/trade/order/create', { body: fields, reply: of<{ id: number; payOrderId: number }>, auth: true }),
  getOrderDetail: get('/trade/order/get-detail', { query: ['id', 'sync?'], auth: true }),
  getOrderPage: get('/trade/order/page', { query: fields, auth: true }),
  cancelOrder: del('/trade/order/cancel', { query: ['id'], auth: true }),
  deleteOrder: del('/trade/order/delete', { query: ['id'], auth: true }),
  receiveOrder: put('/trade/order/receive', { query: ['id'], auth: true }),
  createOrderItemComment: post('/trade/order/create-item-comment', { body: fields, auth: true }),
  getOrderExpressTrackList: get('/trade/order/get-express-track-list', { query: ['id'], auth: true }),
  getOrderCount: get('/trade/order/get-count', { auth: true, loading: false, silent: true }),
}

export default TradeOrderApi
