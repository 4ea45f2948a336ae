import { get } from '../table'

export const PayChannelApi = {
  getEnableChannelCodeList: get('/pay/channel/get-enable-code-list', { query: ['appId'] }),
}

export default PayChannelApi
