import { id, whole } from '../fields'
import { routes } from '../routes'
import { recharge } from '../shop/recharges'

export default routes('/pay', {
  'POST /wallet-recharge/create': {
    valued: true,
    body: { packageId: id, payPrice: whole.named('充值金额') },
    run: ({ user, body }) => recharge(user, body.packageId, body.payPrice),
  },
})
