/*
 * Keeps the budgets for spending, by month and category, in a list that `offlineRecords` holds and
 * sends. Callers give only a name and an amount; `setBudget` adds the current month and the
 * category's id before it creates the record.
 */
import { defineStore } from 'pinia'
import { accountType } from '#core/account'
import { type AccountBudget, normalizeBudget } from '#core/accountBudget'
import { AccountApi } from '@/marlo/api/tallora/account'
import { today } from '@/marlo/helper/today'
import { offlineRecords } from '@/marlo/offline/records'
import { useAccountCategoryStore } from './accountCategory'

export const useAccountBudgetStore = defineStore('accountBudget', () => {
  const categories = useAccountCategoryStore()
  const budgets = offlineRecords<AccountBudget>({
    dataType: 'accountBudget',
    calls: {
      list: AccountApi.getBudgetList,
      detail: AccountApi.getBudget,
      create: AccountApi.createBudget,
      update: AccountApi.updateBudget,
      delete: AccountApi.deleteBudget,
    },
    // Only these five fields are sent; whatever else a budget carries stays on the device.
    payload: ({ year, month, categoryId, categoryName, amount }) => ({ year, month, categoryId, categoryName, amount }),
    normalize: normalizeBudget,
    cacheKey: 'tallora-account-budget-cache',
  })

  return {
    budgetList: budgets.list,
    openBudgetList: budgets.openList,
    /** From this month on; without a category it is the whole month's. */
    setBudget(categoryName: string, amount: number) {
      // The day is dropped: 2025-03-09 gives the year 2025 and the month 3, counted from 1.
      const [year, month] = today.value.split('-').map(Number)
      // Looked up among the expense categories only, as the budget limits spending.
      const categoryId = categories.idOf(categoryName, accountType.expense)
      return budgets.create({ year, month, categoryId, categoryName, amount })
    },
  }
})

export default useAccountBudgetStore
