// How a list follows the server, which tells what has changed in it since it was last asked for.
import { ref } from 'vue'
import { type Change, type Gap, recordOf, type SyncState } from '#core/change'
import {
  type Envelope,
  type Fields,
  fieldsOf,
  type Id,
  isOk,
  isRecord,
  listOf,
  rowsOf,
  sameId,
  toNumber,
} from '#core/value'
import type { CallOptions } from '@/marlo/request'
import type { Kind } from './kinds'
import { type OpenedList, recordsIn } from './list-opened'
import type { ShownList } from './list-shown'
import { deletedBy, giveBack } from './lost'
import * as outbox from './outbox'
import { dropLearntBefore } from './taken'
import { tellReplaced } from './versions'
import { stillFilled } from './wholes'

/** What the device knew when a list was asked for. */
interface Before {
  askedAt: number
  told: readonly Fields[]
  onServer: readonly Fields[]
}

/** `isLeft`: an answer may come when someone else has signed in. */
export function fetchedList<Clean extends { id: Id }>(
  { dataType, calls }: Kind<Clean>,
  { told, isBeginning, query, isWhole, learnt, waiting, order, onServer, clean, list }: ShownList<Clean>,
  { version, untold, deleted, rememberDeleted, isKnown, replace, prepare, needless, save, open }: OpenedList<Clean>,
  isLeft: () => boolean,
) {
  type Item = Clean & SyncState
  const loading = ref(false)
  /** The server refused the list; or nobody answered, and the device holds none. */
  const failed = ref(false)
  /** Nobody answered when it was last asked for. */
  const isBehind = ref(false)
  /** How often the server has told it. */
  let answers = 0

  /**
   * Replaces what the server told. What is still being written to stays, until the server has judged that: then the whole
   * list is asked for again, since the server tells of a record only once that it is gone.
   */
  function setRecords(answer: readonly unknown[] = [], upTo = 0) {
    const rows = recordsIn(answer)
    const missing = stillWritten(rows)
    const ids = missing.map(({ id }) => String(id))
    replace(missing.length ? [...rows, ...missing] : rows, upTo, ids)
    save()
    return list.value
  }
  /** Records that these rows lack, and that are being written to here, or in which something is. */
  function stillWritten(rows: readonly Fields[]) {
    // one that is still to be made shows by itself
    const changes = waiting.value.filter(({ operation }) => operation !== 'create')
    const changed = new Set([...changes.map(change => recordOf(change as Change)), ...stillFilled(dataType)])
    if (!changed.size) return []
    const listed = new Set(rows.flatMap(({ id, tempId }) => [String(id), tempId]))
    // a change may name it as it was called before the server had it
    const isChanged = ({ id, tempId }: Fields) => changed.has(String(id)) || changed.has(String(tempId))
    return onServer.value.filter(record => isChanged(record) && !listed.has(String(record.id)))
  }

  let turns = 0
  let running: { query: string; load: Promise<Item[]> } | undefined
  /** Whoever asked before waits for it: only then the list is what it is now. */
  let newest: Promise<Item[]> | undefined
  /** Who asks for the same list meanwhile gets the same answer. */
  function fetchList(asked: Fields = {}, options: CallOptions = {}) {
    const key = JSON.stringify(asked)
    return running?.query === key ? running.load : startList(key, asked, options)
  }
  function startList(key: string, asked: Fields, options: CallOptions) {
    const turn = ++turns
    const answer = load(() => turn === turns, asked, options)
    running = { query: key, load: answer }
    newest = answer
    void answer.finally(() => turn === turns && (running = undefined)).catch(() => {})
    return answer
  }

  /**
   * Asks for a list, and takes the answer in unless somebody has asked anew meanwhile. Its steps stand in this order: the
   * device's copy tells since when the server has to tell; what is sent by another window is noted before the answer is
   * taken in, or it would show twice; and whatever takes time comes before the last look at who asked, since from there on
   * nothing may come in between.
   */
  async function load(isLatest: () => boolean, asked: Fields, options: CallOptions): Promise<Item[]> {
    loading.value = true
    try {
      await open()
      const before = { askedAt: outbox.stamp(), told: told.value, onServer: onServer.value }
      const question = questionFor(asked)
      const each = (record: unknown) => isRecord(record) && clean(record)
      const how = { isKept: true, isUncovered: list.value.length > 0, timeout: 10_000, each, ...options }
      const caughtUp = outbox.catchUp() // another window may have sent some of what waits
      const reply = await ask(question, how, caughtUp)
      if (reply === undefined) return list.value
      if (isLatest()) running = undefined // who asks from now on wants to know more
      await caughtUp
      const rows = isOk(reply) ? recordsIn(rowsOf(reply.data)) : []
      await prepare(rows)
      if (isLeft()) return list.value
      if (!isLatest()) return newest ?? list.value
      isBehind.value = !reply
      failed.value = reply ? reply.code !== 0 : !isKnown.value && (isBeginning.value || !list.value.length)
      if (!reply) return list.value
      if (failed.value) return []
      query.value = asked
      takeIn(reply, rows, before)
      return list.value
    } finally {
      if (isLatest()) loading.value = false
    }
  }

  /**
   * Of the whole list only what is new is asked for, where it is known how old ours is. Else `all` of it, and `since` is only
   * there for the server to tell whether it has lost anything.
   */
  function questionFor(asked: Fields): Fields {
    const since = isWhole() && !Object.keys(asked).length ? upTo() : 0
    if (!since) return asked
    return { since, ...((!version() || untold().size) && { all: true }) }
  }
  /**
   * Where the list's own count isn't known, that of the record which was the last to change tells how old it is; 1 is older
   * than anything, for a device that has only written.
   */
  function upTo() {
    const hasWritten = learnt.value.length + waiting.value.length > 0
    return version() || told.value.reduce((last, each) => Math.max(last, toNumber(each.version)), Number(hasWritten))
  }

  /**
   * Asks for the list. If the server has lost some of it, it first gets that back from here, and is asked again. Answers
   * nothing when nobody took it: the list stays as it is until that is done.
   */
  async function ask(question: Fields, how: CallOptions, caughtUp: Promise<void>) {
    let reply: Envelope | false = await calls.list(question, how)
    const lostBy = (answer: unknown) => (fieldsOf(answer).lost ?? []) as Gap[]
    while (isOk(reply) && lostBy(reply).length) {
      await caughtUp
      if (isLeft()) break
      const held = { records: told.value, version: version(), deleted: deleted() }
      const rows = rowsOf(reply.data).map(fieldsOf)
      const given = await giveBack(dataType, lostBy(reply), held, rows)
      if (given === undefined) return undefined
      if (!given) break
      rememberDeleted(deletedBy(reply, rows, deleted()))
      reply = await calls.list({ since: fieldsOf(reply).version, all: true }, how)
    }
    return reply
  }

  /** The answer becomes the list; what was learnt before goes. A server that can't tell what has changed tells all. */
  function takeIn(reply: Envelope, rows: readonly Fields[], before: Before) {
    answers++
    tellReplaced(dataType, rows, before.onServer)
    const { since, gone, version: count } = fieldsOf(reply)
    rememberDeleted(deletedBy(reply, rows, deleted()))
    setRecords(since === undefined ? rows : withChanged(before.told, rows, listOf(gone)), toNumber(count))
    for (const key of dropLearntBefore(dataType, before.askedAt)) needless.add(key)
  }
  function withChanged(before: readonly Fields[], changed: readonly Fields[], gone: readonly unknown[]) {
    const old = new Set([...gone, ...changed.map(({ id }) => id)].map(String))
    if (!old.size) return before
    const rest = before.filter(({ id }) => !old.has(String(id)))
    return [...changed, ...rest].sort(order)
  }

  /** For the page of the list: what the device holds is there at once. Answers `false` when there is nothing to show. */
  async function openList(options: CallOptions = { isUncovered: true }) {
    await fetchList({}, options)
    return !failed.value
  }
  /** Fetches the same list anew, quietly. Answers whether the server told it. */
  async function refresh() {
    const before = answers
    await startList('', query.value, { silent: true }) // '' is no query: nobody who asks meanwhile joins this
    return answers > before
  }
  /** Whether the server has a record after all, in the list or made again; nothing, when nobody answers. */
  async function regain(id: Id) {
    if (!(await refresh())) return undefined
    return onServer.value.some(record => sameId(record.id, id)) && !untold().has(String(id))
  }
  function reset() {
    loading.value = false
    failed.value = false
  }

  return { loading, failed, isBehind, upTo, setRecords, fetchList, openList, refresh, regain, reset }
}
