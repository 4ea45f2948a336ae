import type { RechargePackage } from '#core/payOrder'
import type { WalletSummary } from '#core/wallet'
import { fields, get, of, post } from '../table'

export const PayWalletApi = {
  getPayWallet: get('/pay/wallet/get', { reply: of<{ balance: number }>, auth: true, loading: false, silent: true }),
  getWalletTransactionPage: get('/pay/wallet-transaction/page', { query: fields, auth: true }),
  getWalletTransactionSummary: get('/pay/wallet-transaction/get-summary', {
    query: fields,
    reply: of<WalletSummary>,
    auth: true,
  }),
  getWalletRechargePackageList: get('/pay/wallet-recharge-package/list', { reply: of<RechargePackage[]> }),
  /** Only asks for the payment: whoever had no answer has recharged nothing, and isn't told that it is done. */
  createWalletRecharge: post('/pay/wallet-recharge/create', {
    body: fields,
    reply: of<{ payOrderId: number }>,
    auth: true,
    outcome: false,
  }),
  getWalletRechargePage: get('/pay/wallet-recharge/page', { query: fields, auth: true }),
}

export default PayWalletApi
