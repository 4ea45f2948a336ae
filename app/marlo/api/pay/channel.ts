/*
 * Asks which payment channel codes are enabled for an app.
 */
import { get, of } from '../table'

export const PayChannelApi = {
  getEnableChannelCodeList: get('/pay/channel/get-enable-code-list', { query: ['appId'], reply: of<string[]> }),
}

export default PayChannelApi
