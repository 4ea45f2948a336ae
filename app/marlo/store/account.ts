import { defineStore } from 'pinia'
import { computed } from 'vue'
import { type AccountEntry, buildAccountPayload, normalizeAccountEntry, sumsOf } from '#core/account'
import { underCategory } from '#core/accountCategory'
import type { Fields, Id } from '#core/value'
import { AccountApi } from '@/marlo/api/tallora/account'
import { offlineRecords } from '@/marlo/offline/records'
import type { CallOptions } from '@/marlo/request'
import { useAccountCategoryStore } from './accountCategory'
import { useAccountWalletStore } from './accountWallet'

export const useAccountStore = defineStore('account', () => {
  const categories = useAccountCategoryStore()
  const wallets = useAccountWalletStore()
  /** What entries name comes along: an old copy would call it by an old name. */
  async function listWithNamed(query: Fields, options: CallOptions) {
    const named = [categories, wallets].map(store => store.fetchList({}, options))
    const [reply] = await Promise.all([AccountApi.getAccountList(query, options), ...named])
    return reply
  }

  const entries = offlineRecords<AccountEntry>({
    dataType: 'account',
    tempPrefix: 'temp_account_',
    calls: {
      list: listWithNamed,
      detail: AccountApi.getAccountDetail,
      create: AccountApi.createAccount,
      update: AccountApi.updateAccount,
      delete: AccountApi.deleteAccount,
    },
    payload(entry) {
      const data = buildAccountPayload(entry)
      return { ...data, categoryId: data.categoryId ?? categories.idOf(data.categoryName, data.type) }
    },
    normalize: normalizeAccountEntry,
    names: [
      ['type', 'typeValue'],
      ['accountDate', 'date'],
      ['categoryId', 'categoryName', 'category'],
      ['remark', 'note'],
    ],
    references: { categoryId: 'accountCategory', walletId: 'accountWallet' },
  })
  const named = <Entry extends AccountEntry>(entry: Entry) => underCategory(entry, categories.find(entry.categoryId))
  const accountList = computed(() => entries.list.value.map(named))
  function findAccount(id: Id) {
    const entry = entries.find(id)
    return entry && named(entry)
  }

  /** Of all time; a month's are `monthSums`. */
  const sums = computed(() => sumsOf(accountList.value))

  return {
    accountList,
    recordList: accountList,
    currentAccount: computed(() => entries.current.value && named(entries.current.value)),
    loading: entries.loading,
    failed: entries.failed,
    findAccount,
    totalIncome: computed(() => sums.value.income),
    totalExpense: computed(() => sums.value.expense),
    balance: computed(() => sums.value.balance),
    setAccounts: entries.setRecords,
    fetchAccountList: entries.fetchList,
    openAccountList: entries.openList,
    async fetchAccountDetail(id: Id) {
      const entry = await entries.fetchDetail(id)
      return entry && named(entry)
    },
    createAccount: entries.create,
    createRecord: entries.create,
    addAccount: entries.create,
    updateAccount: entries.update,
    updateRecord: entries.update,
    deleteAccount: entries.remove,
  }
})

export default useAccountStore
