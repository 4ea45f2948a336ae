import type { Id } from '#core/value'
import { useGuardedPage } from '@/marlo/page/guarded'
import { useFamilyStore } from '@/marlo/store/family'

/**
 * A page about the current family. `open` opens what it shows beside the people, a list that they share say; `openOwn` what
 * there is without a family, too.
 */
export const useFamilyPage = (open?: (family: { familyId: Id }) => unknown, openOwn: () => unknown = () => true) =>
  useGuardedPage(
    async () => {
      const opened = await Promise.all([useFamilyStore().openFamily(open), openOwn()])
      return !opened.includes(false)
    },
    { isShared: true },
  )
