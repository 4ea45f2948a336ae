// What the stores of the offline-first kinds have in common. Each store gives its differences and adds what is its own.
import { type Ref, ref, shallowRef } from 'vue'
import type { Change, DataType } from '#core/change'
import { isTempId, layChanges, type SyncState, withoutMarks } from '#core/change'
import { toDateTimeString } from '#core/date'
import type { Envelope, Fields, Id } from '#core/value'
import { createdId, fieldsOf, isRecord, listOf, rowsOf } from '#core/value'
import { cacheSoon } from '@/marlo/offline/cache'
import type { CallOptions } from '@/marlo/request'
import { useOfflineQueueStore } from '@/marlo/store/offline-queue'
import { getStorageSync } from '@/marlo/store/storage'
import { type RecordList, recordLists } from './lists'
import { newTempId, realId } from './temp-ids'
import { write } from './write'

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
  /** Fields that tell one thing under several names, or follow from it: who writes one of them means them all. */
  names?: readonly (readonly (keyof Item & string)[])[]
  /** A fetched detail becomes part of the list. */
  detailEnters?: boolean
  /** Changes a record by a further write, such as a check-in; nothing, where its data is to be laid over the record. */
  apply?(record: Fields, change: Change): Fields | undefined
  /** `isSaved`: the server has it; else it waits on the device. */
  afterWrite?(operation: Operation, record: Item | undefined, isSaved: boolean): void
  afterReplay?(options: CallOptions): unknown
}

const isSame = (a: Id, b: Id) => String(a) === String(b)

export function offlineRecords<Clean extends { id: Id }>(kind: Kind<Clean>) {
  type Item = Clean & SyncState
  const { dataType, cacheKey } = kind
  // cleaning leaves the marks where they are
  const normalize = kind.normalize as (record: Fields) => Item
  const list: Ref<Item[]> = shallowRef([])
  const current: Ref<Item | null> = shallowRef(null)
  const loading = ref(false)
  /** The list could not be had, and the device holds none. */
  const failed = ref(false)
  /** Rises with each write that the server took or the queue: what was asked of the server before is old then. */
  let writes = 0
  async function latest(ask: () => Reply): Reply {
    for (let tries = 0; tries < 4; tries++) {
      const before = writes
      const answer = await ask()
      if (writes === before) return answer
    }
    return false // while a long queue is sent, the device knows better
  }

  const waiting = () => useOfflineQueueStore().changesOf(dataType)
  function listed(id: Id) {
    const known = realId(id)
    return list.value.find(record => isSame(record.id, known))
  }
  const currentOf = (id: Id) =>
    current.value && isSame(realId(current.value.id), realId(id)) ? current.value : undefined
  /** The record as it is now; a page may still know it by its temporary id. */
  const find = (id: Id) => listed(id) ?? currentOf(id)

  /** Fields over a record; what the record told under another name gives way. */
  function lay(record: Fields, fields: Fields): Fields {
    const stale = (kind.names ?? []).filter(names => names.some(name => name in fields)).flat()
    return { ...record, ...Object.fromEntries(stale.map(name => [name, undefined])), ...fields }
  }
  const apply = (record: Fields, change: Change) => kind.apply?.(record, change) ?? lay(record, change.data)

  /** A write may end when someone else has signed in: his cache isn't this list's. */
  const isLeft = () => recordLists.get(dataType) !== self
  const updateCache = () => cacheKey && !isLeft() && cacheSoon(cacheKey, () => list.value)

  /** Until the list is loaded, the device's copy stands for it: a single record that is written must not replace that. */
  let isLoaded = false
  function replaceList(records: Item[]) {
    isLoaded = true
    list.value = records
    updateCache()
    return records
  }
  const setRecords = (records: readonly unknown[] = []) =>
    replaceList(records.map(record => normalize(fieldsOf(record))))

  function upsert(record: Item) {
    loadFromCache()
    const isKnown = listed(record.id) !== undefined
    replaceList(
      isKnown ? list.value.map(each => (isSame(each.id, record.id) ? record : each)) : [record, ...list.value],
    )
    if (currentOf(record.id)) current.value = record
    return record
  }

  /** The records with everything over them that the server doesn't know yet. */
  function withChanges(records: readonly unknown[], query: Fields = {}) {
    const { pageNo = 1, pageSize: _size, ...filters } = query
    return layChanges(records.map(fieldsOf), {
      changes: waiting(),
      realId,
      apply,
      admits: record =>
        Number(pageNo) === 1 &&
        Object.entries(filters).every(([key, value]) => !(key in record) || String(record[key]) === String(value)),
    })
  }

  /** A record with what has joined the queue since it was last shown. */
  const again = (record: Fields | Item) =>
    normalize(withChanges([record]).find(each => isSame(each.id as Id, record.id as Id)) ?? fieldsOf(record))

  /** Once the list is loaded, an empty one is empty: the copy may still hold what was deleted. */
  function loadFromCache() {
    if (isLoaded) return list.value.length > 0
    const kept = cacheKey ? listOf(getStorageSync(cacheKey)) : []
    const records = withChanges(kept)
    if (!records.length) return false
    list.value = records.map(normalize)
    return true
  }

  /** Without an answer: what the device holds. */
  function recall() {
    if (!list.value.length) loadFromCache()
    else list.value = withChanges(list.value).map(normalize)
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
    useOfflineQueueStore().restoreFromStorage() // another window may have left something, or sent it
    try {
      const asked = { isKept: true, isUncovered: list.value.length > 0, timeout: 10_000, ...options }
      const reply = await latest(() => kind.list(query, asked))
      if (!isLatest()) return list.value
      failed.value = reply !== false && reply.code !== 0
      if (failed.value) return []
      if (reply) return setRecords(withChanges(rowsOf(reply.data), query))
      recall()
      failed.value = !isLoaded && !list.value.length
      return list.value
    } finally {
      if (isLatest()) loading.value = false
    }
  }

  /** For the page of the list: what the device holds is there at once. Answers `false` when there is nothing to show. */
  async function openList() {
    if (!list.value.length) loadFromCache()
    await fetchList({}, { isUncovered: true })
    return !failed.value
  }

  /** The server's record, with what waits over it; nothing when the server doesn't give it. */
  async function read(id: Id, options: CallOptions = {}) {
    const known = realId(id)
    if (isTempId(known)) return
    const reply = await latest(() => kind.detail(known, { isKept: true, timeout: 10_000, ...options }))
    if (!reply || reply.code !== 0 || !isRecord(reply.data)) return
    return again(reply.data)
  }
  async function fetchDetail(id: Id) {
    const record = await read(id)
    if (record && (kind.detailEnters || listed(id))) upsert(record)
    if (!record && !listed(id)) recall()
    const found = record ?? listed(id) ?? null
    if (record || !kind.detailEnters) current.value = found
    return found
  }

  async function send(changes: Change[], together?: (options: CallOptions) => Reply, isUncovered = false) {
    const outcome = await write(changes, together, isUncovered)
    writes++
    return outcome
  }

  async function create(input: Fields) {
    const { id: _id, ...data } = kind.payload(input)
    const payload = { ...data, createTime: toDateTimeString(new Date()) }
    const shown = withoutMarks(lay(input, payload))
    const tempId = newTempId(kind.tempPrefix)
    const outcome = await send([{ dataType, operation: 'create', data: payload, tempId }])
    if (outcome.state === 'refused') return null
    const isSaved = outcome.state === 'saved'
    const id = (isSaved && createdId(outcome.data)) || realId(tempId)
    const record = (isSaved && (await read(id, { silent: true }))) || again({ ...shown, id })
    upsert(record)
    kind.afterWrite?.('create', record, isSaved)
    return record
  }

  async function update(input: Fields) {
    await changing.get(String(realId(input.id as Id)))
    const id = realId(input.id as Id)
    const before: Fields = { ...find(id) }
    const changed = Object.entries(input).filter(([name, value]) => value !== before[name])
    const whole = { ...lay(before, Object.fromEntries(changed)), id }
    const payload = kind.payload(whole)
    const outcome = await send([{ dataType, operation: 'update', data: payload }])
    if (outcome.state === 'refused') return null
    const isSaved = outcome.state === 'saved'
    // a record made without a network may have got its real id meanwhile
    const shown = { ...apply(whole, { dataType, operation: 'update', data: payload }), id: realId(id) }
    const record = (isSaved && (await read(id, { silent: true }))) || again(isSaved ? withoutMarks(shown) : shown)
    upsert(record)
    kind.afterWrite?.('update', record, isSaved)
    return record
  }

  async function remove(id: Id) {
    const known = realId(id)
    const record = find(known)
    const outcome = await send([{ dataType, operation: 'delete', data: { id: known } }])
    if (outcome.state === 'refused') return false
    loadFromCache()
    replaceList(list.value.filter(each => !isSame(each.id, realId(id))))
    kind.afterWrite?.('delete', record, outcome.state === 'saved')
    return true
  }

  /** The latest change of each record: an edit, which sends the whole record, builds on its outcome. */
  const changing = new Map<string, Promise<unknown>>()
  /**
   * A write that touches one side of records: a status, a check-in. One call may serve them all. The page shows it by
   * itself: nothing covers the screen meanwhile.
   */
  function change(ids: Id[], data: Fields, together?: (ids: Id[], options: CallOptions) => Reply) {
    const known = ids.map(realId)
    const changed = changeNow(known, data, together)
    for (const id of known) changing.set(String(id), changed)
    return changed
  }
  async function changeNow(known: Id[], data: Fields, together?: (ids: Id[], options: CallOptions) => Reply) {
    const changes = known.map((id): Change => ({ dataType, operation: 'update', data: { id, ...data } }))
    const outcome = await send(changes, together && (options => together(known, options)), true)
    if (outcome.state === 'refused') return false
    const isSaved = outcome.state === 'saved'
    for (const one of changes) {
      const id = realId(one.data.id as Id)
      const shown = find(id)
      const changed = shown && (isSaved ? normalize(apply({ ...shown }, one)) : again(shown))
      if (changed && listed(id)) upsert(changed)
      else if (changed) current.value = changed
      kind.afterWrite?.('further', changed, isSaved)
    }
    return true
  }

  function reset() {
    isLoaded = false
    list.value = []
    current.value = null
    loading.value = false
    failed.value = false
  }

  const self: RecordList = {
    read: () => list.value,
    replace: records => setRecords(withChanges(records)),
    settle(tempId = '') {
      writes++
      const id = realId(tempId)
      const rename = (record: Item) => (record.id === tempId ? { ...record, id } : record)
      // a list that was fetched meanwhile has it already
      if (list.value.some(record => record.id === tempId))
        replaceList(list.value.filter(record => !isSame(record.id, id)).map(rename))
      current.value &&= rename(current.value)
    },
    async refresh() {
      await fetchList({}, { silent: true })
      await kind.afterReplay?.({ silent: true })
    },
  }
  recordLists.set(dataType, self)

  return {
    list,
    current,
    loading,
    failed,
    find,
    upsert,
    setRecords,
    replaceList,
    updateCache,
    loadFromCache,
    fetchList,
    openList,
    fetchDetail,
    create,
    update,
    remove,
    change,
    reset,
  }
}
