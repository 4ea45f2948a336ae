/*
 * Maps the brokerage calls to their paths: binding a user, reading records and rankings, and
 * asking for withdrawals. `getBrokerageUser` and its summary declare no query, so no user is named
 * in the call. The price for a product is asked by `spuId` under the record path, not under the
 * user path.
 */
import { fields, get, post, put } from '../table'

export const BrokerageApi = {
  bindBrokerageUser: put('/trade/brokerage-user/bind', { body: fields }),
  getBrokerageUser: get('/trade/brokerage-user/get'),
  getBrokerageUserSummary: get('/trade/brokerage-user/get-summary'),
  getBrokerageRecordPage: get('/trade/brokerage-record/page', { query: fields }),
  createBrokerageWithdraw: post('/trade/brokerage-withdraw/create', { body: fields }),
  getBrokerageWithdrawPage: get('/trade/brokerage-withdraw/page', { query: fields }),
  getBrokerageWithdraw: get('/trade/brokerage-withdraw/get', { query: ['id'] }),
  getProductBrokeragePrice: get('/trade/brokerage-record/get-product-brokerage-price', { query: ['spuId'] }),
  getRankByPrice: get('/trade/brokerage-user/get-rank-by-price', { query: fields }),
  getBrokerageUserChildSummaryPageByPrice: get('/trade/brokerage-user/rank-page-by-price', { query: fields }),
  getBrokerageUserRankPageByUserCount: get('/trade/brokerage-user/rank-page-by-user-count', { query: fields }),
  getBrokerageUserChildSummaryPage: get('/trade/brokerage-user/child-summary-page', { query: fields }),
}

export default BrokerageApi
