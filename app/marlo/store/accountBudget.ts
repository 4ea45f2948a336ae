import { defineStore } from 'pinia'
import { type AccountBudget, normalizeBudget } from '#core/accountBudget'
import { AccountApi } from '@/marlo/api/tallora/account'
import { today } from '@/marlo/helper/today'
import { remembered, rememberList } from '@/marlo/offline/copies'
import { onlineRecords } from './records'

/** The budgets that hold this month. */
export const useAccountBudgetStore = defineStore('accountBudget', () => {
  const thisMonth = () => ({ year: Number(today.value.slice(0, 4)), month: Number(today.value.slice(5, 7)) })
  const budgets = onlineRecords<AccountBudget>({
    list: () => AccountApi.getBudgetList(thisMonth().year, thisMonth().month, remembered),
    detail: AccountApi.getBudget,
    create: AccountApi.createBudget,
    update: AccountApi.updateBudget,
    remove: AccountApi.deleteBudget,
    payload: ({ id: _id, ...budget }) => budget,
    normalize: normalizeBudget,
  })
  rememberList('tallora-account-budget-cache', budgets)

  return {
    budgetList: budgets.list,
    openBudgetList: budgets.openList,
    /** From this month on; without a category it is the whole month's. */
    setBudget: (categoryName: string, amount: number) => budgets.create({ ...thisMonth(), categoryName, amount }),
  }
})

export default useAccountBudgetStore
