/*
 * Holds the one call that reads the trade settings, without `loading`.
 */
import { get } from '../table'

export const TradeConfigApi = {
  getTradeConfig: get('/trade/config/get', { loading: false }),
}

export default TradeConfigApi
