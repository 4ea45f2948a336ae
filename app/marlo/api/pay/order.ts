import type { PayOrder } from '#core/payOrder'
import { fields, get, of, post } from '../table'

export const PayOrderApi = {
  /** Asked for by its id or by its number: an empty one of the two doesn't travel. */
  getOrder: get('/pay/order/get', {
    query: ['id?', 'sync?', 'no?'],
    reply: of<PayOrder | null>,
    sends: ({ id, sync, no }) => ({ id: id || undefined, sync, no: no || undefined }),
  }),
  submitOrder: post('/pay/order/submit', { body: fields }),
}

export default PayOrderApi
