// A list as pages see it: as the server last told it, with everything over it that was done here since. So each write
// shows at once, and a refused one takes itself back.
import { computed, shallowRef } from 'vue'
import { isTempId, type Layer, layChanges, type SyncState } from '#core/change'
import { isByHand, newestFirst } from '#core/kinds'
import { type Fields, fieldsOf, type Id } from '#core/value'
import { ofKind } from '@/marlo/store/kind-of-record'
import { presentId } from './ids'
import type { Beginning, Kind } from './kinds'
import * as outbox from './outbox'
import { withCopies, withoutOrphans } from './ties'

export type ShownList<Clean extends { id: Id }> = ReturnType<typeof shownList<Clean>>

export function shownList<Clean extends { id: Id }>(kind: Kind<Clean>) {
  type Item = Clean & SyncState
  const { dataType } = kind

  /** As the server last told them. */
  const told = shallowRef<readonly Fields[]>([])
  /** What a long list begins with stands in for it until the rest has been worked through. */
  const beginning = shallowRef<Beginning>()
  /** Only that shows: there is more. */
  const isBeginning = computed(() => beginning.value !== undefined)
  function setTold(rows: readonly Fields[]) {
    told.value = rows
    beginning.value = undefined
  }

  /** What the server was asked for: filters, or one page of the list. */
  const query = shallowRef<Fields>({})
  const isWhole = () => !Object.keys(query.value).length
  /** Whether a record that is made now belongs into a list that was asked for like this. */
  const admits = (record: Fields) => {
    const { pageNo = 1, pageSize: _size, ...filters } = query.value
    const differs = ([key, value]: [string, unknown]) => key in record && String(record[key]) !== String(value)
    return Number(pageNo) === 1 && !Object.entries(filters).some(differs)
  }

  /**
   * What was done to this kind. A change is left out when its record was read since (`isRead`): that shows as it was read.
   * Stays the same as long as nothing happens to the kind.
   */
  const layersOf = (part: 'learnt' | 'changes') =>
    computed<readonly Layer[]>(before => {
      const layers = outbox.shown.value[part].filter(layer => layer.dataType === dataType && !('isRead' in layer))
      const isSame = before?.length === layers.length && layers.every((layer, i) => layer === before[i])
      return isSame ? before : layers
    })
  const learnt = layersOf('learnt')
  const waiting = layersOf('changes')

  const order = newestFirst(dataType)
  const overlay = {
    apply: kind.apply,
    admits,
    follow: kind.follow,
    isByHand: (field: string) => isByHand(dataType, field),
    order,
  }
  function lay(before: readonly Fields[], layers: readonly Layer[], deleted?: ReadonlyMap<string, Fields>) {
    const gone = new Map(deleted)
    return { records: layChanges(before, layers, { ...overlay, gone }), gone }
  }
  const withLearnt = computed(() => lay(beginning.value?.list ?? told.value, learnt.value))
  /** As the server has them, without what waits here. */
  const onServer = computed(() => withLearnt.value.records)
  const shown = computed(() => withoutOrphans(dataType, lay(onServer.value, waiting.value, withLearnt.value.gone)))

  const cleaned = new WeakMap<Fields, Item>()
  /** A record as pages get it. Each is worked through once. */
  function clean(record: Fields) {
    const known = cleaned.get(record)
    if (known) return known
    const item = ofKind(dataType, kind.normalize(record) as Item) // which leaves `syncState` as it is
    cleaned.set(record, item)
    return item
  }
  const copied = withCopies(dataType)
  const list = computed(() => copied(shown.value.records).map(clean))

  const byId = computed(() => {
    const records = new Map<string, Item>()
    for (const record of list.value) {
      const { tempId } = fieldsOf(record)
      if (isTempId(tempId)) records.set(tempId, record)
      records.set(String(record.id), record)
    }
    return records
  })
  /** The record as it is now; a page may still know it by its temporary id. In a form for a new one it has none yet. */
  const find = (id: Id) =>
    id === '' ? undefined : (byId.value.get(String(id)) ?? byId.value.get(String(presentId(dataType, id))))
  /** One that was deleted here, as it was. */
  const findGone = (id: Id) => shown.value.gone.get(String(presentId(dataType, id) ?? id))
  const hasGone = () => shown.value.gone.size > 0

  return {
    told,
    beginning,
    isBeginning,
    setTold,
    query,
    isWhole,
    learnt,
    waiting,
    order,
    onServer,
    clean,
    list,
    find,
    findGone,
    hasGone,
  }
}
