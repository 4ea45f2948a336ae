// No page uses these calls yet.
import { get } from '../table'

export const PayTransferApi = {
  syncTransfer: get('/pay/transfer/sync', { query: ['id'] }),
}

export default PayTransferApi
