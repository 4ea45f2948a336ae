import { defineStore } from 'pinia'
import { type AccountEntry, accountType } from '#core/account'
import { type AccountCategory, firstCategories, normalizeCategory, otherCategory } from '#core/accountCategory'
import { AccountApi } from '@/marlo/api/tallora/account'
import { offlineRecords } from '@/marlo/offline/records'

type Type = AccountEntry['type']

export const useAccountCategoryStore = defineStore('accountCategory', () => {
  const categories = offlineRecords<AccountCategory>({
    dataType: 'accountCategory',
    calls: {
      list: AccountApi.getCategoryList,
      detail: AccountApi.getCategoryDetail,
      create: AccountApi.createCategory,
      update: AccountApi.updateCategory,
      delete: AccountApi.deleteCategory,
    },
    payload: ({ name, icon, remark, type }) => ({ name, icon, remark, type }),
    normalize: normalizeCategory,
    cacheKey: 'tallora-account-category-cache',
    firsts: firstCategories,
  })

  /** What there is to choose from: something, even for someone who has deleted them all. */
  function namesOf(type: Type) {
    const own = categories.list.value.filter(category => category.type === accountType[type])
    return own.length ? [...new Set(own.map(({ name }) => name))] : [otherCategory]
  }
  /** What a booking begins with: the first of the usual ones that the user still has, whatever he calls it. */
  function firstOf(type: Type) {
    const usual = firstCategories.filter(category => category.type === accountType[type])
    return usual.map(({ id }) => categories.find(id)?.name).find(Boolean) ?? namesOf(type)[0]!
  }
  /** The category that is called so, or was at first: a spoken "午餐 12 元" knows the usual names alone. */
  function idOf(name: string, type: number) {
    const isMeant = (category: AccountCategory) => category.type === type && category.name === name
    const usual = firstCategories.find(isMeant)
    return (categories.list.value.find(isMeant) ?? (usual && categories.find(usual.id)))?.id ?? null
  }

  return { ...categories, namesOf, firstOf, idOf }
})

export default useAccountCategoryStore
