import { watch } from 'vue'
import { useGuardedPage } from '@/marlo/page/guarded'
import { isHeard } from '@/marlo/service/news'
import { type FamilyPart, useFamilyStore } from '@/marlo/store/family'
import { usePage } from '@/phone/hooks'

const kinds = ['group', 'member', 'task', 'account', 'schedule']

/** A page about the current family. `openOwn` opens the list of what the user himself shares there. */
export function useFamilyPage(needed: readonly FamilyPart[], openOwn: () => unknown = () => true) {
  const page = usePage()
  const { state, reload } = useGuardedPage(
    async () => {
      const opened = await Promise.all([useFamilyStore().openFamily(...needed), openOwn()])
      return !opened.includes(false)
    },
    { standsOn: kinds },
  )
  watch(isHeard, isOpen => isOpen && page.shown && void reload()) // it may have been opened in a tunnel
  return { state, reload }
}
