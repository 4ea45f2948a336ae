import { afterSaleReasons, afterSaleWays } from '#core/afterSale'
import { couriers } from '#core/delivery'
import { routes } from '../routes'
import { pickUpStores } from './pickUpStore'

/** What the shop offers its buyers to choose from. */
export default routes('/trade', {
  'GET /config/get': {
    run: ({ house }) => ({
      deliveryPickUpEnabled: pickUpStores.count(house) > 0,
      afterSaleRefundReasons: afterSaleReasons[afterSaleWays.refund],
      afterSaleReturnReasons: afterSaleReasons[afterSaleWays.return],
    }),
  },
  'GET /delivery/express/list': { run: () => couriers },
})
