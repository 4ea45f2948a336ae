import { id, oneOf } from '../fields'
import { routes } from '../routes'
import { pay } from '../shop/paying'

export default routes('/pay/order', {
  'POST /submit': {
    valued: true,
    body: { id, channelCode: oneOf('wallet', 'mock').named('支付方式').required },
    run({ user, body }) {
      pay(user, body.id, body.channelCode)
      return { displayContent: '' } // what payment services show
    },
  },
})
