import { id, text } from '../fields'
import { routes } from '../routes'
import { applyForAfterSale, asked, cancelAfterSale, sendBack } from '../shop/afterSales'

export default routes('/trade/after-sale', {
  'POST /create': { valued: true, body: asked, run: ({ user, body }) => applyForAfterSale(user, body) },
  'DELETE /cancel': { valued: true, query: { id }, run: ({ user, query }) => cancelAfterSale(user, query.id) },
  'PUT /delivery': {
    valued: true,
    body: { id, logisticsId: id, logisticsNo: text(50).named('物流单号').required },
    run: ({ user, body }) => sendBack(user, body.id, body.logisticsId, body.logisticsNo),
  },
})
