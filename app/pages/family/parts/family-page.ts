import { useGuardedPage } from '@/marlo/page/guarded'
import { type FamilyPart, useFamilyStore } from '@/marlo/store/family'

const kinds = ['group', 'member', 'task', 'account', 'schedule']

/** A page about the current family. `openOwn` opens the list of what the user himself shares there. */
export const useFamilyPage = (needed: readonly FamilyPart[], openOwn: () => unknown = () => true) =>
  useGuardedPage(
    async () => {
      const opened = await Promise.all([useFamilyStore().openFamily(...needed), openOwn()])
      return !opened.includes(false)
    },
    { standsOn: kinds, isShared: true },
  )
