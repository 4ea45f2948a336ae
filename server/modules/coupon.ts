/*
 * Lets anybody browse coupon templates, and lets a user take a coupon and look through his own.
 * Templates are read from the house and coupons from the user; both are turned into their shown
 * form before they leave.
 */
import { sql } from '../database'
import { id, whole, within } from '../fields'
import { routes } from '../routes'
import { coupons, couponTemplates, shownCoupon, shownTemplate, shownTo, takeCoupon, withStatus } from '../shop/coupons'

export default routes(
  '/promotion',
  routes('/coupon-template', {
    'GET /page': {
      open: true,
      query: couponTemplates.asked,
      run({ user, house, query }) {
        // The condition is part of the query, so `total` leaves out the same templates as the list
        // does.
        const { list, total } = couponTemplates.page(house, query, shownTo(house, user))
        return { list: list.map(template => shownTemplate(template, house, user)), total }
      },
    },
    /** Those that name a goods. */
    'GET /list': {
      open: true,
      query: { spuId: id, count: within(1, 100).or(10) },
      // `json_each` makes a row of each element, so a template that stores [3,7] is found for
      // goods 7 but not for 37, as a text search might.
      run: ({ user, house, query: { spuId, count } }) =>
        couponTemplates
          .find(
            house,
            sql`productScope = 2 AND ${spuId} IN (SELECT value FROM json_each(productScopeValues))
              AND ${shownTo(house, user)}`,
            { limit: count },
          )
          .map(template => shownTemplate(template, house, user)),
    },
    /** No data says that there is none. */
    'GET /get': {
      open: true,
      query: { id },
      run({ user, house, query }) {
        const template = couponTemplates.first(house, query)
        return template && shownTemplate(template, house, user)
      },
    },
  }),
  routes('/coupon', {
    'POST /take': {
      valued: true,
      body: { templateId: id },
      run: ({ user, body }) => takeCoupon(user, body.templateId),
    },
    'GET /page': {
      query: { ...coupons.asked, status: whole },
      // `status` is split off because it depends on the time. Filter and shown form both use
      // `house.at`, so they judge a coupon at the same moment.
      run({ user, house, query: { status, ...asked } }) {
        const { list, total } = coupons.page(user, asked, withStatus(house.at, status))
        return { list: list.map(coupon => shownCoupon(coupon, house.at)), total }
      },
    },
    'GET /get': {
      query: { id },
      run({ user, house, query }) {
        const coupon = coupons.first(user, query)
        return coupon && shownCoupon(coupon, house.at)
      },
    },
  }),
)
