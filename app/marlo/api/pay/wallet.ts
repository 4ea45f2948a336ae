import { fields, get, post } from '../table'

export const PayWalletApi = {
  getPayWallet: get('/pay/wallet/get', { auth: true, loading: false, silent: true }),
  getWalletTransactionPage: get('/pay/wallet-transaction/page', { query: fields, auth: true }),
  getWalletTransactionSummary: get('/pay/wallet-transaction/get-summary', { query: fields, auth: true }),
  getWalletRechargePackageList: get('/pay/wallet-recharge-package/list'),
  createWalletRecharge: post('/pay/wallet-recharge/create', { body: fields, auth: true }),
  getWalletRechargePage: get('/pay/wallet-recharge/page', { query: fields, auth: true }),
}

export default PayWalletApi
