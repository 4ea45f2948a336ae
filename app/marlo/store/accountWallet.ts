/*
 * Keeps the user's wallets in a Pinia store made wholly of `offlineRecords`, so the list, the
 * current record and the writes work as they do for every kind of record built on it.
 */
import { defineStore } from 'pinia'
import { type AccountWallet, firstWallets, normalizeWallet } from '#core/accountWallet'
import { AccountApi } from '@/marlo/api/tallora/account'
import { offlineRecords } from '@/marlo/offline/records'

export const useAccountWalletStore = defineStore('accountWallet', () =>
  offlineRecords<AccountWallet>({
    dataType: 'accountWallet',
    calls: {
      list: AccountApi.getWalletList,
      detail: AccountApi.getWalletDetail,
      create: AccountApi.createWallet,
      update: AccountApi.updateWallet,
      delete: AccountApi.deleteWallet,
    },
    // Only these two fields of a wallet go into what is sent.
    payload: ({ name, type }) => ({ name, type }),
    normalize: normalizeWallet,
    cacheKey: 'tallora-account-wallet-cache',
    firsts: firstWallets,
  }),
)

export default useAccountWalletStore
