import { defineStore } from 'pinia'
import { type AccountCategory, normalizeCategory } from '#core/accountCategory'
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
  return categories
})
