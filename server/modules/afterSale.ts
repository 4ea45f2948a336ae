/*
 * Serves a member's after-sale requests under /trade: paging and reading them, applying,
 * cancelling, sending goods back, and their log. The work on a request is done in shop/afterSales,
 * which gets the user with each call; what is read passes through shown, which adds the amounts.
 */
import { sql } from '../database'
import { id, list, text, whole } from '../fields'
import type { Owner } from '../owner'
import { routes } from '../routes'
import {
  afterSaleLogs,
  afterSales,
  amountOf,
  applyForAfterSale,
  asked,
  cancelAfterSale,
  sendBack,
} from '../shop/afterSales'

/**
 * amountOf is spread last, so its value wins where the request has a field of the same name.
 */
const shown = (member: Owner, request: ReturnType<typeof afterSales.get>) => ({
  ...request,
  ...amountOf(member, request),
})

export default routes(
  '/trade',
  routes('/after-sale', {
    'GET /page': {
      query: { ...afterSales.asked, statuses: list(whole, 10) },
      run({ user, query: { statuses, ...asked } }) {
        // Without statuses the first half is true and nothing is filtered; [1, 2] leaves only
        // requests in one of those two.
        const { list, total } = afterSales.page(user, asked, sql`(${!statuses.length} OR status IN ${statuses})`)
        return { list: list.map(request => shown(user, request)), total }
      },
    },
    'GET /get': { query: { id }, run: ({ user, query }) => shown(user, afterSales.get(user, query.id)) },
    'POST /create': { valued: true, body: asked, run: ({ user, body }) => applyForAfterSale(user, body) },
    'DELETE /cancel': { valued: true, query: { id }, run: ({ user, query }) => cancelAfterSale(user, query.id) },
    'PUT /delivery': {
      valued: true,
      body: { id, logisticsId: id, logisticsNo: text(50).named('物流单号').required },
      run: ({ user, body }) => sendBack(user, body.id, body.logisticsId, body.logisticsNo),
    },
  }),
  routes('/after-sale-log', {
    'GET /list': { query: { afterSaleId: id }, run: ({ user, query }) => afterSaleLogs.find(user, query) },
  }),
)
