import { computed, reactive } from 'vue'
import { isOwn } from '#core/rights'
import { complain } from '@/phone/feedback'
import { usePage } from '@/phone/hooks'
import { useDelete } from './delete'
import { type Guarded, useGuardedPage } from './guarded'
import { leavePage, redirectToPage, useFarewell } from './leave'

interface DetailPage<Item> extends Guarded {
  /** Fetches the record; an answer of nothing is a failure. */
  load(id: string): Promise<unknown>
  /** The record as the store has it now: it changes when it is edited elsewhere. */
  find(id: string): Item | null | undefined
  /** Asked before it is deleted. */
  question?: string
  remove?(id: string): Promise<unknown>
  /** The page to go to after a deletion; the one before, unless told otherwise. */
  next?: string
}

/** A page that shows the record whose id its address names; <m-detail-page :page="page"> draws it. */
export function useDetailPage<Item extends object>(options: DetailPage<Item>) {
  const { load, find, question = '', remove, next } = options
  const { id = '' } = usePage().query
  const record = computed(() => find(id) ?? undefined)
  const sayGoodbye = useFarewell()
  const { state, reload } = useGuardedPage(async () => Boolean(await load(id)), options)
  const [askToRemove, isRemoving] = useDelete({
    question,
    async remove() {
      // one that can't be deleted may be gone already, through another device
      if (!(await remove?.(id))) return complain('删除失败')
      await sayGoodbye('删除成功', () => (next ? redirectToPage(next) : leavePage()), 0)
    },
  })
  return reactive({
    id,
    record,
    state,
    isOwn: computed(() => isOwn(record.value)),
    reload,
    remove: computed(() => (remove && isOwn(record.value) ? askToRemove : undefined)),
    isRemoving,
  })
}
