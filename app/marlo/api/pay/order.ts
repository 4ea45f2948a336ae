import type { Id } from '#core/value'
import type { CallOptions } from '@/marlo/request'
import { fields, get, post } from '../table'

const order = get('/pay/order/get', { query: ['id?', 'sync?', 'no?'] })

export const PayOrderApi = {
  // an order is asked for by its id or by its number: an empty one of the two must not travel
  getOrder: Object.assign(
    (id?: Id | null, sync?: boolean, no?: string, options?: CallOptions) =>
      order(id || undefined, sync, no || undefined, options),
    { endpoint: order.endpoint },
  ),
  submitOrder: post('/pay/order/submit', { body: fields }),
}

export default PayOrderApi
