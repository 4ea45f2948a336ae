import { computed, shallowRef } from 'vue'
import { isTempId, verdict } from '#core/change'
import { isOwn } from '#core/rights'
import { type Envelope, fieldsOf, type Id, isOk, rowsOf } from '#core/value'
import { useGuardedPage } from '@/marlo/page/guarded'
import type { CallOptions } from '@/marlo/request'
import { useWorkspaceStore } from '@/marlo/store/workspace'

type Ask = (id: Id, options: CallOptions) => Promise<Envelope | false>
interface Source<Whole, Part> {
  /** Among the user's own. */
  find(id: Id): Whole | undefined
  partsOf(id: Id): readonly Part[]
  /** From the server. */
  askWhole: Ask
  askParts: Ask
  whole(record: unknown): Whole
  part(record: unknown): Part
}

/**
 * A space or a page with what stands in it: the user's own, as the device has it, or somebody else's that is public. That
 * is asked for here and stays here, apart from his own.
 */
export function useReading<Whole extends { id: Id }, Part>(id: Id, source: Source<Whole, Part>) {
  let latest = 0
  const others = shallowRef<{ whole: Whole; parts: readonly Part[] }>()
  const own = computed(() => source.find(id))
  /** What the device keeps follows by itself. */
  const guarded = { standsOn: own.value ? [] : ['workspace', 'page', 'block'] }
  const { state, reload } = useGuardedPage(async () => {
    if (!id) return true
    const turn = ++latest
    const isOpened = await useWorkspaceStore().openAll()
    if (own.value) return isOpened || isTempId(own.value.id) // nobody else can have written on it
    const options = { silent: true, timeout: 10_000 }
    const [whole, parts] = await Promise.all([source.askWhole(id, options), source.askParts(id, options)])
    if (turn !== latest) return
    const isGone = whole && whole.code === verdict.gone
    if (isGone) others.value = undefined
    if (!isOk(whole) || !isOk(parts)) return isGone
    others.value = { whole: source.whole(whole.data), parts: rowsOf(parts.data).map(source.part) }
    return true
  }, guarded)

  const whole = computed(() => own.value ?? others.value?.whole)
  return {
    state,
    reload,
    whole,
    parts: computed(() => (own.value ? source.partsOf(own.value.id) : (others.value?.parts ?? []))),
    isMine: computed(() => whole.value !== undefined && isOwn(fieldsOf(whole.value))),
  }
}
