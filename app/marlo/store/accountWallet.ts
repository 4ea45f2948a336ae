import { defineStore } from 'pinia'
import { type AccountWallet, normalizeWallet } from '#core/accountWallet'
import { AccountApi } from '@/marlo/api/tallora/account'
import { remembered, rememberList } from '@/marlo/offline/copies'
import { onlineRecords } from './records'

export const useAccountWalletStore = defineStore('accountWallet', () => {
  const wallets = onlineRecords<AccountWallet>({
    list: query => AccountApi.getWalletList(query, remembered),
    detail: AccountApi.getWalletDetail,
    create: AccountApi.createWallet,
    update: AccountApi.updateWallet,
    remove: AccountApi.deleteWallet,
    payload: ({ name, type }) => ({ name, type }),
    normalize: normalizeWallet,
  })
  rememberList('tallora-account-wallet-cache', wallets)
  return wallets
})

export default useAccountWalletStore
