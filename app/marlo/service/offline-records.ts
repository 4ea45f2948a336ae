// What the stores of the offline-first kinds have in common. Each store gives its differences and adds what is its own.
import { type Ref, ref, shallowRef } from 'vue'
import type { Change, DataType } from '#core/change'
import { isTempId, layChanges, type SyncState, withoutMarks } from '#core/change'
import { toDateTimeString } from '#core/date'
import type { Envelope, Fields, Id } from '#core/value'
import { fieldsOf, isRecord, listOf, rowsOf } from '#core/value'
import type { CallOptions } from '@/marlo/request'
import { cacheSoon } from '@/marlo/store/cache'
import { useOfflineQueueStore } from '@/marlo/store/offline-queue'
import { getStorageSync } from '@/marlo/store/storage'
import { queueManager } from './offline-queue-manager'
import { write, writeAll } from './offline-write'
import { recordLists } from './record-lists'
import { newTempId, realId } from './temp-ids'

type Reply = Promise<Envelope | false>
type Operation = 'create' | 'update' | 'delete' | 'further'

export interface Kind<Item> {
  dataType: DataType
  tempPrefix?: string
  list(query: Fields, options: CallOptions): Reply
  detail(id: Id, options: CallOptions): Reply
  /** What the server is sent of a record. */
  payload(input: Fields): Fields
  /** Cleans a record, whether it comes from the server or from the device. */
  normalize(record: Fields): Item
  cacheKey?: string
  /** What a new record looks like until the server has answered; the input with its payload over it, by default. */
  local?(input: Fields, payload: Fields): Fields
  /** A fetched detail becomes part of the list. */
  detailEnters?: boolean
  /** Changes a record by a further write, such as a check-in; its data is laid over the record, by default. */
  apply?(record: Fields, change: Change): Fields
  /** `isSaved`: the server has it; else it waits on the device. */
  afterWrite?(operation: Operation, record: Item | undefined, isSaved: boolean): void
  afterReplay?(): unknown
}

const isSame = (a: Id, b: Id) => String(a) === String(b)

export function offlineRecords<Item extends { id: Id }>(kind: Kind<Item>) {
  const { dataType, cacheKey, normalize } = kind
  const list: Ref<Item[]> = shallowRef([])
  const current: Ref<Item | null> = shallowRef(null)
  const loading = ref(false)
  /** Rises with each write: a list that was on its way meanwhile is already old. */
  let writes = 0

  const waiting = () => useOfflineQueueStore().changesOf(dataType)
  const find = (id: Id) => list.value.find(record => isSame(record.id, id))

  const updateCache = () => cacheKey && cacheSoon(cacheKey, () => list.value)

  function replaceList(records: Item[]) {
    list.value = records
    updateCache()
    return records
  }
  const setRecords = (records: readonly unknown[] = []) =>
    replaceList(records.map(record => normalize(fieldsOf(record))))

  function upsert(record: Item) {
    const isKnown = find(record.id) !== undefined
    replaceList(
      isKnown ? list.value.map(each => (isSame(each.id, record.id) ? record : each)) : [record, ...list.value],
    )
    if (current.value && isSame(current.value.id, record.id)) current.value = record
    return record
  }

  /** The records with everything over them that the server doesn't know yet. */
  function withChanges(records: readonly unknown[], query: Fields = {}) {
    const { pageNo = 1, pageSize: _size, ...filters } = query
    return layChanges(records.map(fieldsOf), {
      changes: waiting(),
      realId,
      apply: kind.apply,
      admits: record =>
        Number(pageNo) === 1 &&
        Object.entries(filters).every(([key, value]) => !(key in record) || String(record[key]) === String(value)),
    })
  }

  /** A record with what has joined the queue since it was last shown. */
  const again = (record: Item) =>
    normalize(withChanges([record]).find(each => isSame(each.id as Id, record.id)) ?? fieldsOf(record))

  function loadFromCache() {
    const kept = cacheKey ? listOf(getStorageSync(cacheKey)) : []
    const records = withChanges(kept)
    if (!records.length) return false
    list.value = records.map(normalize)
    return true
  }

  let turns = 0
  let running: { query: string; load: Promise<Item[]> } | undefined
  /** Who asks for the same list meanwhile gets the same answer. */
  function fetchList(query: Fields = {}, options: CallOptions = {}) {
    const key = JSON.stringify(query)
    if (running?.query === key) return running.load
    const turn = ++turns
    const answer = load(() => turn === turns, query, options)
    running = { query: key, load: answer }
    void answer.finally(() => turn === turns && (running = undefined)).catch(() => {})
    return answer
  }
  async function load(isLatest: () => boolean, query: Fields, options: CallOptions): Promise<Item[]> {
    loading.value = true
    try {
      for (let tries = 0; ; tries++) {
        const before = writes
        const reply = await kind.list(query, options)
        if (!isLatest()) return list.value
        if (reply && reply.code !== 0) return []
        if (writes !== before && tries < 3) continue
        if (reply) return setRecords(withChanges(rowsOf(reply.data), query))
        if (!list.value.length) loadFromCache()
        else list.value = withChanges(list.value).map(normalize)
        return list.value
      }
    } finally {
      if (isLatest()) loading.value = false
    }
  }

  /** The server's record, with what waits over it; nothing when the server doesn't give it. */
  async function read(id: Id, options: CallOptions = {}) {
    const known = realId(id)
    if (isTempId(known)) return
    const reply = await kind.detail(known, options)
    if (!reply || reply.code !== 0 || !isRecord(reply.data)) return
    return again(reply.data as Item)
  }
  async function fetchDetail(id: Id) {
    const record = await read(id)
    if (record && kind.detailEnters) upsert(record)
    const found = record ?? find(realId(id)) ?? null
    if (record || !kind.detailEnters) current.value = found
    return found
  }

  function done(operation: Operation, record: Item | undefined, isSaved: boolean) {
    writes++
    kind.afterWrite?.(operation, record, isSaved)
  }

  async function create(input: Fields) {
    const payload = { ...kind.payload(input), createTime: toDateTimeString(new Date()) }
    const shown = kind.local?.(input, payload) ?? { ...input, ...payload }
    const tempId = newTempId(kind.tempPrefix)
    const outcome = await write({ dataType, operation: 'create', data: payload, tempId })
    if (outcome.state === 'refused') return null
    const isSaved = outcome.state === 'saved'
    const id = isSaved ? ((isRecord(outcome.data) ? outcome.data.id : outcome.data) as Id) : tempId
    const mark: SyncState = isSaved ? {} : { syncState: 'waiting' }
    const record = (isSaved && (await read(id, { silent: true }))) || normalize({ ...shown, ...mark, id })
    upsert(record)
    done('create', record, isSaved)
    return record
  }

  async function update(input: Fields) {
    const id = realId(input.id as Id)
    const payload = kind.payload({ ...input, id })
    const queue = useOfflineQueueStore()
    const isMended = queue.mendRefused(dataType, id, payload)
    if (isMended) queueManager.processSoon()
    const outcome = isMended ? { state: 'queued' } : await write({ dataType, operation: 'update', data: payload })
    if (outcome.state === 'refused') return null
    const isSaved = outcome.state === 'saved'
    // a record made without a network may have got its real id meanwhile
    const shown = { ...find(id), ...input, ...payload, id: realId(id) }
    const record =
      (isSaved && (await read(id, { silent: true }))) ||
      normalize(isSaved ? withoutMarks(shown) : { ...shown, syncState: 'waiting' })
    upsert(record)
    done('update', record, isSaved)
    return record
  }

  async function remove(id: Id) {
    const known = realId(id)
    const record = find(known)
    const isDropped = useOfflineQueueStore().dropRefused(dataType, known)
    const outcome = isDropped ? { state: 'saved' } : await write({ dataType, operation: 'delete', data: { id: known } })
    if (outcome.state === 'refused') return false
    replaceList(list.value.filter(each => !isSame(each.id, known)))
    done('delete', record, outcome.state === 'saved')
    return true
  }

  /** A write that touches one side of records: a status, a check-in. One call may serve them all. */
  async function change(ids: Id[], data: Fields, send?: (ids: Id[], options: CallOptions) => Reply) {
    const known = ids.map(realId)
    const changes = known.map((id): Change => ({ dataType, operation: 'update', data: { id, ...data } }))
    const outcome = send ? await writeAll(changes, options => send(known, options)) : await write(changes[0] as Change)
    if (outcome.state === 'refused') return false
    for (const one of changes) {
      const id = one.data.id as Id
      const shown = find(id) ?? (current.value && isSame(current.value.id, id) ? current.value : undefined)
      const changed =
        shown &&
        (outcome.state === 'saved' ? normalize(kind.apply?.({ ...shown }, one) ?? { ...shown, ...data }) : again(shown))
      if (changed && find(id)) upsert(changed)
      else if (changed) current.value = changed
      done('further', changed, outcome.state === 'saved')
    }
    return true
  }

  function reset() {
    list.value = []
    current.value = null
    loading.value = false
  }

  recordLists.set(dataType, {
    read: () => list.value,
    replace: records => setRecords(withChanges(records)),
    async refresh() {
      await fetchList({}, { silent: true })
      await kind.afterReplay?.()
    },
  })

  return {
    list,
    current,
    loading,
    find,
    upsert,
    setRecords,
    replaceList,
    updateCache,
    loadFromCache,
    fetchList,
    fetchDetail,
    create,
    update,
    remove,
    change,
    reset,
  }
}
