import { id, text } from '../fields'
import { routes } from '../routes'
import { cancelOrder, makeOrder, receiveOrder } from '../shop/orders'
import { asked } from '../shop/prices'

export default routes('/trade/order', {
  'POST /create': {
    valued: true,
    body: { ...asked, remark: text(100).named('订单备注') },
    run: ({ user, body: { remark, ...asked } }) => makeOrder(user, asked, remark),
  },
  'DELETE /cancel': { valued: true, query: { id }, run: ({ user, query }) => cancelOrder(user, query.id) },
  'PUT /receive': { valued: true, query: { id }, run: ({ user, query }) => receiveOrder(user, query.id) },
})
