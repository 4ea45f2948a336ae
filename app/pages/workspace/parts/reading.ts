import { computed, shallowRef } from 'vue'
import { type DataType, isTempId, verdict } from '#core/change'
import { isOwn } from '#core/rights'
import { type Envelope, fieldsOf, type Id, isOk, rowsOf } from '#core/value'
import { type KnownKind, kindOf } from '@/marlo/offline/kinds'
import { useGuardedPage } from '@/marlo/page/guarded'
import type { CallOptions } from '@/marlo/request'
import { useWorkspaceStore } from '@/marlo/store/workspace'

type Ask = (id: Id, options: CallOptions) => Promise<Envelope | false>
interface Source<Whole, Part> {
  /** Of what is opened, and of its parts. */
  kinds: [DataType, DataType]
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
    const [wholes, itsParts] = (await Promise.all(source.kinds.map(kindOf))) as [KnownKind, KnownKind]
    let isBegun = false
    if (!own.value) {
      const options = { silent: true, timeout: 10_000 }
      const [whole, parts] = await Promise.all([source.askWhole(id, options), source.askParts(id, options)])
      if (turn !== latest) return
      const isGone = whole && whole.code === verdict.gone
      if (isGone) others.value = undefined
      if (!isOk(whole) || !isOk(parts)) return isGone
      const [record, rows] = [fieldsOf(whole.data), rowsOf(parts.data).map(fieldsOf)]
      if (!isOwn(record)) {
        others.value = { whole: source.whole(record), parts: rows.map(source.part) }
        return true
      }
      // a new phone has one page long before it has all of them
      await itsParts.begin(rows)
      isBegun = await wholes.begin([record])
    }
    const opening = useWorkspaceStore().openAll()
    return isBegun || (await opening) || isTempId(own.value?.id) // nobody else can have written on that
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
