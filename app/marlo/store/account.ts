import { defineStore } from 'pinia'
import { computed, shallowRef } from 'vue'
import { type AccountEntry, buildAccountPayload, normalizeAccountEntry, sumsOf } from '#core/account'
import { type Fields, fieldsOf, isOk } from '#core/value'
import { AccountApi } from '@/marlo/api/tallora/account'
import { offlineRecords } from '@/marlo/offline/records'

export const useAccountStore = defineStore('account', () => {
  const entries = offlineRecords<AccountEntry>({
    dataType: 'account',
    tempPrefix: 'temp_account_',
    calls: {
      list: AccountApi.getAccountList,
      detail: AccountApi.getAccountDetail,
      create: AccountApi.createAccount,
      update: AccountApi.updateAccount,
      delete: AccountApi.deleteAccount,
    },
    payload: buildAccountPayload,
    normalize: normalizeAccountEntry,
    names: [
      ['type', 'typeValue'],
      ['accountDate', 'date'],
      ['categoryName', 'category'],
      ['remark', 'note'],
    ],
  })

  /** Of all time; a month's are `monthSums`. */
  const sums = computed(() => sumsOf(entries.list.value))

  const statistics = shallowRef<Fields | null>(null)
  async function getStatistics(query: Fields) {
    const reply = await AccountApi.getAccountStats(query)
    if (!isOk(reply)) return null
    statistics.value = fieldsOf(reply.data)
    return statistics.value
  }

  return {
    accountList: entries.list,
    recordList: entries.list,
    currentAccount: entries.current,
    loading: entries.loading,
    failed: entries.failed,
    findAccount: entries.find,
    totalIncome: computed(() => sums.value.income),
    totalExpense: computed(() => sums.value.expense),
    balance: computed(() => sums.value.balance),
    statistics,
    setAccounts: entries.setRecords,
    fetchAccountList: entries.fetchList,
    openAccountList: entries.openList,
    fetchAccountDetail: entries.fetchDetail,
    createAccount: entries.create,
    createRecord: entries.create,
    addAccount: entries.create,
    updateAccount: entries.update,
    updateRecord: entries.update,
    deleteAccount: entries.remove,
    getStatistics,
  }
})

export default useAccountStore
