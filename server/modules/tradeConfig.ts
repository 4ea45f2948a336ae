/*
 * Answers what a shop page needs to know before an order or a return: pick-up, reasons, withdrawal
 * terms and couriers.
 */
import { afterSaleReasons, afterSaleWays } from '#core/afterSale'
import { couriers } from '#core/delivery'
import { routes } from '../routes'
import { withdrawTerms } from '../shop/commission'
import { pickUpStores } from './pickUpStore'

/** What the shop offers, and its terms. */
export default routes('/trade', {
  'GET /config/get': {
    open: true,
    // Put together anew for each request: pick-up is on from the first store counted, and off at
    // zero.
    run: ({ house, settings }) => ({
      deliveryPickUpEnabled: pickUpStores.count(house) > 0,
      afterSaleRefundReasons: afterSaleReasons[afterSaleWays.refund],
      afterSaleReturnReasons: afterSaleReasons[afterSaleWays.return],
      ...withdrawTerms(house, settings),
    }),
  },
  'GET /delivery/express/list': { run: () => couriers },
})
