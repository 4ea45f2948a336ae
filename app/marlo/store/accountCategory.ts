import { defineStore } from 'pinia'
import { accountType } from '#core/account'
import { type AccountCategory, normalizeCategory, usualCategories } from '#core/accountCategory'
import { AccountApi } from '@/marlo/api/tallora/account'
import { remembered, rememberList } from '@/marlo/offline/copies'
import { onlineRecords } from './records'

export const useAccountCategoryStore = defineStore('accountCategory', () => {
  const categories = onlineRecords<AccountCategory>({
    list: () => AccountApi.getCategoryList(undefined, remembered), // of both types
    detail: AccountApi.getCategoryDetail,
    create: AccountApi.createCategory,
    update: AccountApi.updateCategory,
    remove: AccountApi.deleteCategory,
    payload: ({ name, icon, remark, type }) => ({ name, icon, remark, type }),
    normalize: normalizeCategory,
  })
  rememberList('tallora-account-category-cache', categories)

  /** What there is to choose from: the user's own or, until they are known, the usual ones. */
  function namesOf(type: keyof typeof usualCategories): string[] {
    const own = categories.list.value.filter(category => category.type === accountType[type])
    return own.length ? own.map(({ name }) => name) : Object.keys(usualCategories[type])
  }
  return { ...categories, namesOf }
})

export default useAccountCategoryStore
