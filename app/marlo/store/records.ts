// What the stores have in common whose records are written only while the server can be had.
import { type Ref, ref, shallowRef } from 'vue'
import { verdict } from '#core/change'
import type { Draft, Envelope, Fields, Id, Names } from '#core/value'
import { changedFields, createdId, fieldsOf, isOk, isRecord, rowsOf, sameId, settleNames } from '#core/value'
import type { Kind as OfflineKind } from '@/marlo/offline/kinds'
import { tellReplaced } from '@/marlo/offline/versions'
import type { CallOptions } from '@/marlo/request'
import { ofKind } from './kind-of-record'
import type { OneWrite } from './one-write'

interface Kind<Item> {
  /** As the server calls the kind. */
  dataType: string
  calls: OfflineKind<Item>['calls']
  /** What the server is sent of a record. */
  payload(input: Fields): Fields
  normalize(record: Fields): Item
  names?: Names<Item>
}

export function onlineRecords<Item extends { id: Id }>({ dataType, calls, ...kind }: Kind<Item>) {
  const clean = (record: unknown) => ofKind(dataType, kind.normalize(fieldsOf(record)))
  const list: Ref<Item[]> = shallowRef([])
  const current: Ref<Item | null> = shallowRef(null)
  const loading = ref(false)
  /** The last list could not be had. */
  const failed = ref(false)

  const find = (id: Id) => list.value.find(record => sameId(record.id, id))
  /** The records of an answer; none, if it is a refusal. */
  const readAll = (reply: Envelope | false) => (isOk(reply) ? rowsOf(reply.data).map(clean) : [])

  function setRecords(records: readonly unknown[] = []) {
    list.value = records.map(clean)
  }
  function upsert(record: Item) {
    const isKnown = find(record.id) !== undefined
    list.value = isKnown
      ? list.value.map(each => (sameId(each.id, record.id) ? record : each))
      : [record, ...list.value]
    if (current.value && sameId(current.value.id, record.id)) current.value = record
    return record
  }

  /** Rises with each question for the list: an answer to an older one is old itself. */
  let turns = 0
  let asked: [query?: Fields, options?: CallOptions] = []
  async function fetchList(query: Fields = {}, options: CallOptions = {}): Promise<Item[]> {
    const turn = ++turns
    asked = [query, options]
    loading.value = true
    try {
      const reply = await calls.list(query, { isUncovered: list.value.length > 0, ...options })
      if (turn !== turns) return list.value
      failed.value = !isOk(reply)
      if (failed.value) return []
      const [told, before] = [readAll(reply), list.value]
      list.value = told
      tellReplaced(dataType, told, before)
      return list.value
    } finally {
      if (turn === turns) loading.value = false
    }
  }
  /** For the page of the list, which tells by itself how it goes. Answers `false` when there is nothing to show. */
  async function openList() {
    await fetchList({}, { isUncovered: true, isKept: true })
    return !failed.value
  }

  async function fetchDetail(id: Id, options: CallOptions = {}) {
    const reply = await calls.detail(id, options)
    // deleted elsewhere, or no longer shown to this user
    if (reply && reply.code === verdict.gone && find(id)) drop(id)
    if (!isOk(reply) || !isRecord(reply.data)) return find(id) ?? null
    const [told, before] = [clean(reply.data), list.value]
    current.value = upsert(told)
    tellReplaced(dataType, [told], before)
    return current.value
  }

  /** After a write: a list that was asked for before it is asked for again. */
  const askAgain = () => void (loading.value && fetchList(...asked))
  function readBack(id: Id) {
    askAgain()
    return fetchDetail(id, { silent: true })
  }
  /** Shows what a call of its own, a tick say, has changed of a record. */
  function amend(id: Id, changes: Draft<Item>) {
    const record = find(id)
    if (record) upsert(clean({ ...record, ...changes }))
    askAgain()
  }
  async function create(input: Fields, write: OneWrite) {
    const record = kind.payload(settleNames(input, { ...kind.normalize({}) }, kind.names))
    const reply = await write.make(calls, record)
    if (!isOk(reply)) return null
    const id = createdId(reply.data)
    return (await readBack(id)) ?? upsert(clean({ ...input, id }))
  }
  /**
   * Changes what is given, and sends what differs. A form gives as `before` the record that it opened with: another device
   * may have changed it since, or deleted it.
   */
  async function update({ before: opened, ...input }: Fields & { id: Id }) {
    const known = isRecord(opened) ? clean(opened) : (find(input.id) ?? (await fetchDetail(input.id)))
    if (!known) return null
    const former: Fields = kind.payload({ ...known })
    const after = kind.payload(settleNames({ ...known, ...input }, { ...known }, kind.names))
    const changes = changedFields(former, after)
    const before = Object.fromEntries(Object.keys(changes).map(name => [name, former[name]]))
    const reply = await calls.update({ ...changes, id: input.id, before }, {})
    return isOk(reply) ? readBack(input.id) : null
  }
  function drop(id: Id) {
    askAgain()
    list.value = list.value.filter(record => !sameId(record.id, id))
    if (current.value && sameId(current.value.id, id)) current.value = null
  }
  async function remove(id: Id) {
    if (!isOk(await calls.delete(id, {}))) return false
    drop(id)
    return true
  }

  return {
    list,
    current,
    loading,
    failed,
    find,
    readAll,
    setRecords,
    upsert,
    amend,
    fetchList,
    openList,
    fetchDetail,
    create,
    update,
    remove,
  }
}
