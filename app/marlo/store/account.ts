/*
 * Keeps the user's income and expense entries and works out sums from them. `offlineRecords` holds
 * the list and makes the calls; the months, days and totals are computed from that one list, so a
 * change to it reaches all of them. The stores of categories and wallets are needed as well, since
 * entries refer to both by name.
 */
import { defineStore } from 'pinia'
import { computed } from 'vue'
import { type AccountEntry, buildAccountPayload, entriesByDay, normalizeAccountEntry, sumsOf } from '#core/account'
import { sumYuan } from '#core/money'
import { type Month, monthOf } from '#core/month'
import type { Fields } from '#core/value'
import { AccountApi } from '@/marlo/api/tallora/account'
import { today } from '@/marlo/helper/today'
import { inGroups, once } from '@/marlo/offline/grouped'
import { offlineRecords } from '@/marlo/offline/records'
import type { CallOptions } from '@/marlo/request'
import { useAccountCategoryStore } from './accountCategory'
import { useAccountWalletStore } from './accountWallet'

export const useAccountStore = defineStore('account', () => {
  const categories = useAccountCategoryStore()
  const wallets = useAccountWalletStore()
  /** What entries name comes along: an old copy would call it by an old name. */
  async function listWithNamed(query: Fields, options: CallOptions) {
    // The filter in `query` is meant for entries, so categories and wallets are fetched with an
    // empty one. All three requests run side by side, and only the entries' reply is returned;
    // still, a rejection of any of them rejects the whole.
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
      // An id the entry already has wins, and only a missing one is looked up by name and type.
      return { ...data, categoryId: data.categoryId ?? categories.idOf(data.categoryName, data.type) }
    },
    normalize: normalizeAccountEntry,
    names: [
      ['type', 'typeValue'],
      ['accountDate', 'date'],
      ['categoryId', 'categoryName', 'category'],
      ['remark', 'note'],
    ],
  })
  const accountList = entries.list

  const months = inGroups(accountList, ({ date }) => monthOf(date))
  const monthSums = once(sumsOf)
  // Adds up the months' sums rather than single entries: balances of 30 and -10 in two months give
  // 20. `sumsIn` uses the same `monthSums`, so a month and the total can't be reckoned
  // differently.
  const totalOf = (name: 'income' | 'expense' | 'balance') =>
    computed(() => sumYuan([...months.all.value.values()].map(month => monthSums(month)[name])))

  // Several names lead to one thing: `recordList` is `accountList`, and `createRecord` and
  // `addAccount` are `createAccount`.
  return {
    accountList,
    recordList: accountList,
    currentAccount: entries.current,
    loading: entries.loading,
    failed: entries.failed,
    findAccount: entries.find,
    /** The newest first. */
    days: computed(() => entriesByDay(accountList.value, today.value)),
    entriesIn: months.of,
    sumsIn: (month: Month) => monthSums(months.of(month)),
    /** Of all time. */
    totalIncome: totalOf('income'),
    totalExpense: totalOf('expense'),
    balance: totalOf('balance'),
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
  }
})

export default useAccountStore
