// What the stores of the offline-first kinds have in common. Each store gives its differences and adds what is its own.
//
// A list is what the server last told, with everything over it that was done here since: each write shows at once, and
// a refused one takes itself back.
import { computed, ref, shallowRef } from 'vue'
import type { Change, Gap, Layer, SyncState } from '#core/change'
import { isTempId, layChanges, recordOf, verdict } from '#core/change'
import { newestFirst } from '#core/kinds'
import { isOwn } from '#core/rights'
import type { Draft, Fields, Id } from '#core/value'
import { fieldsOf, groupBy, isOk, isRecord, listOf, rowsOf, sameId, toNumber } from '#core/value'
import { newId } from '@/marlo/helper/ids'
import type { CallOptions } from '@/marlo/request'
import { signedInUser } from '@/marlo/session/session'
import { drawn } from '@/phone/drawn'
import { deviceCopy } from './copies'
import { changedIn, madeOf } from './drafts'
import { type Kind, type KnownKind, kinds } from './kinds'
import { giveBack } from './lost'
import * as outbox from './outbox'
import { keepVersion, tellReplaced } from './versions'
import { write } from './write'

export type Update<Item> = { id: Id; before?: object | undefined } & Draft<Item>

export function offlineRecords<Clean extends { id: Id }>(kind: Kind<Clean>) {
  type Item = Clean & SyncState
  const { dataType, calls, cacheKey = `tallora-${dataType}-cache` } = kind
  /** As the server last told them, and up to which change of its kind that holds; 0 where it isn't known. */
  const records = shallowRef<readonly Fields[]>([])
  let version = 0
  /** What a long list begins with stands in for it until the rest has been worked through. */
  const beginning = shallowRef<readonly Fields[]>()
  function hold(rows: readonly Fields[]) {
    records.value = rows
    beginning.value = undefined
  }
  /** There is more, which nobody has seen yet. */
  const isBeginning = computed(() => beginning.value !== undefined)
  /** Of those, what it no longer tells of, and is still being written to. */
  let untold: ReadonlySet<string> = new Set()
  const query = shallowRef<Fields>({})
  const loading = ref(false)
  let [isOpen, isKnown] = [false, false]
  /** The list could not be had, and the device holds none. */
  const failed = ref(false)
  /** How often the server has told it. */
  let answers = 0

  const admits = (record: Fields) => {
    const { pageNo = 1, pageSize: _size, ...filters } = query.value
    const isMissing = ([key, value]: [string, unknown]) => key in record && String(record[key]) !== String(value)
    return Number(pageNo) === 1 && !Object.entries(filters).some(isMissing)
  }
  const overlay = { apply: kind.apply, admits, follow: kind.follow }
  /** Stays the same as long as nothing happens to this kind. */
  const layersOf = (part: 'news' | 'changes') =>
    computed<readonly Layer[]>(before => {
      const layers = outbox.shown.value[part].filter(layer => layer.dataType === dataType && !('isRead' in layer))
      const isSame = before?.length === layers.length && layers.every((layer, i) => layer === before[i])
      return isSame ? before : layers
    })
  const news = layersOf('news')
  const waiting = layersOf('changes')
  const saved = computed(() => layChanges(beginning.value ?? records.value, news.value, overlay))
  /** Keys of what was known beside the list, until the copy has it. */
  const needless = new Set<string>()
  const isWhole = () => !Object.keys(query.value).length
  /** Only a long list has one. */
  const beginningOf = (rows: readonly Fields[]) => (rows.length < 100 ? undefined : kind.begin?.(rows))
  const copy = deviceCopy(cacheKey, () => {
    if (!isOpen || !isWhole()) return
    const rows = records.value
    return { records: rows, version, untold: [...untold], needless, beginning: beginningOf(rows) }
  })

  const cleaned = new WeakMap<Fields, Item>()
  function clean(record: Fields) {
    const known = cleaned.get(record)
    if (known) return known
    const item = kind.normalize(record) as Item // which leaves the marks where they are
    cleaned.set(record, item)
    return item
  }
  const list = computed(() => layChanges(saved.value, waiting.value, overlay).map(clean))

  const known = computed(() => {
    const records = new Map<string, Item>()
    for (const record of list.value) {
      const { tempId } = fieldsOf(record)
      if (isTempId(tempId)) records.set(tempId, record)
      records.set(String(record.id), record)
    }
    return records
  })
  /** The record as it is now; a page may still know it by its temporary id. */
  const find = (id: Id) => known.value.get(String(id)) ?? known.value.get(String(outbox.presentId(dataType, id)))
  const currentId = ref<Id>('')
  const current = computed(() => find(currentId.value) ?? null)

  /** An answer may come when someone else has signed in. */
  const isLeft = () => kinds.get(dataType) !== self

  let opening: Promise<void> | undefined
  /** From here on the list shows what the device holds, and all that was done to it until now. */
  function open() {
    outbox.show()
    if (isOpen || signedInUser() === undefined) return
    opening ??= readCopy().finally(() => {
      opening = undefined
    })
    return opening
  }
  const showsNothing = () => !isKnown && !isBeginning.value && !isLeft()
  async function show(rows: readonly Fields[] = []) {
    if (!rows.length || !showsNothing()) return
    beginning.value = rows
    await drawn()
  }
  /** A long list shows its first rows before the rest has been worked through. */
  async function showBeginning(all: readonly unknown[]) {
    if (showsNothing()) await show(beginningOf(all.map(fieldsOf)))
  }
  async function readCopy() {
    if (kind.early) {
      const [rows] = await Promise.all([kind.early(), outbox.opened()])
      await show(rows)
    }
    const [found] = await Promise.all([copy.read(), outbox.opened()])
    if (found) await showBeginning(found.records)
    if (isLeft() || isOpen) return
    if (found && !isKnown) {
      hold(found.records.map(fieldsOf))
      version = found.version
      untold = new Set(found.untold)
      isKnown = true
    } else if (!isKnown) records.value = (kind.firsts ?? []).map(fieldsOf)
    isOpen = true
  }
  void open()
  /** What is done before the device's copy has been read waits for that; afterwards it shows at once. */
  const whenOpen =
    <Values extends unknown[], Result>(work: (...values: Values) => Promise<Result>) =>
    async (...values: Values) => {
      const opening = open()
      if (opening) await opening
      return work(...values)
    }

  /**
   * Replaces what the server told. What is still being written to stays, until the server has judged that: then the whole
   * list is asked for again, since the server tells of a record only once that it is gone.
   */
  function setRecords(told: readonly unknown[] = [], upTo = 0) {
    const rows = told.map(fieldsOf)
    // one that is still to be made shows by itself
    const changes = waiting.value.filter(({ operation }) => operation !== 'create')
    const written = new Set(changes.map(change => recordOf(change as Change)))
    const listed = new Set(written.size ? rows.flatMap(({ id, tempId }) => [String(id), tempId]) : [])
    const isMissing = ({ id }: Fields) => written.has(String(id)) && !listed.has(String(id))
    const missing = written.size ? saved.value.filter(isMissing) : []
    untold = new Set(missing.map(({ id }) => String(id)))
    hold(missing.length ? [...rows, ...missing] : rows)
    version = upTo
    isKnown = true
    copy.save()
    return list.value
  }
  const order = newestFirst(dataType)
  /** The list with what has changed in it since. */
  function withNews(before: readonly Fields[], changed: readonly Fields[], gone: readonly unknown[]) {
    const old = new Set([...gone, ...changed.map(({ id }) => id)].map(String))
    if (!old.size) return before
    const rest = before.filter(({ id }) => !old.has(String(id)))
    return [...changed, ...rest].sort(order)
  }

  const hasWritten = () => news.value.length + waiting.value.length > 0
  /**
   * Where the list's own count isn't known, that of the record which was the last to change tells how old it is; 1 is older
   * than anything, for a device that has only written.
   */
  const upTo = () =>
    version || records.value.reduce((last, record) => Math.max(last, toNumber(record.version)), Number(hasWritten()))

  /** Nobody answered when it was last asked for. */
  let isBehind = false
  let turns = 0
  let running: { query: string; load: Promise<Item[]> } | undefined
  /** Who asks for the same list meanwhile gets the same answer. */
  function fetchList(asked: Fields = {}, options: CallOptions = {}) {
    const key = JSON.stringify(asked)
    return running?.query === key ? running.load : startList(key, asked, options)
  }
  function startList(key: string, asked: Fields, options: CallOptions) {
    const turn = ++turns
    const answer = load(() => turn === turns, asked, options)
    running = { query: key, load: answer }
    void answer.finally(() => turn === turns && (running = undefined)).catch(() => {})
    return answer
  }
  async function load(isLatest: () => boolean, asked: Fields, options: CallOptions): Promise<Item[]> {
    loading.value = true
    try {
      await open()
      const askedAt = outbox.moment()
      const [before, shown] = [records.value, saved.value]
      const since = isWhole() && !Object.keys(asked).length ? upTo() : 0
      const how = { isKept: true, isUncovered: list.value.length > 0, timeout: 10_000, ...options }
      const question = since ? { since, ...((!version || untold.size) && { all: true }) } : asked
      const caughtUp = outbox.catchUp()
      let reply = await calls.list(question, how)
      const lostBy = (answer: unknown) => (fieldsOf(answer).lost ?? []) as Gap[]
      while (isOk(reply) && lostBy(reply).length) {
        await caughtUp
        if (isLeft()) break
        const held = { records: records.value, version }
        const given = await giveBack(dataType, lostBy(reply), held, rowsOf(reply.data).map(fieldsOf))
        if (given === undefined) return list.value // as it was, until that is done
        if (!given) break
        reply = await calls.list({ since: fieldsOf(reply).version, all: true }, how)
      }
      if (isLatest()) running = undefined // who asks from now on wants to know more
      await caughtUp
      if (reply && reply.code === 0) await showBeginning(rowsOf(reply.data))
      if (isLeft()) return list.value
      if (!isLatest()) return running?.load ?? list.value
      isBehind = !reply
      failed.value = reply ? reply.code !== 0 : !isKnown && (isBeginning.value || !list.value.length)
      if (!reply || failed.value) return reply ? [] : list.value
      query.value = asked
      answers++
      const { since: told, gone, version: count } = fieldsOf(reply)
      const rows = rowsOf(reply.data).map(fieldsOf)
      // a server that can't tell what has changed tells all
      tellReplaced(dataType, rows, shown)
      setRecords(told === undefined ? rows : withNews(before, rows, listOf(gone)), toNumber(count))
      for (const key of outbox.forget(dataType, askedAt)) needless.add(key)
      return list.value
    } finally {
      if (isLatest()) loading.value = false
    }
  }

  /** For the page of the list: what the device holds is there at once. Answers `false` when there is nothing to show. */
  async function openList() {
    await fetchList({}, { isUncovered: true })
    return !failed.value
  }

  /** The record as it is now or, without an answer, as the device has it. */
  const read = whenOpen(async (id: Id, options: CallOptions = {}) => {
    const known = find(id)?.id ?? id
    if (isTempId(known)) return
    const askedAt = outbox.moment()
    const reply = await calls.detail(known, { isKept: true, timeout: 10_000, ...options })
    if (!reply || isLeft()) return
    // the list may have told a newer one meanwhile
    const isOld = toNumber(fieldsOf(reply.data).version) < toNumber(fieldsOf(find(id)).version)
    // somebody else's that he shares has no place in this list
    if (reply.code === 0 && isRecord(reply.data) && isOwn(reply.data) && !isOld)
      outbox.learn(dataType, reply.data, askedAt)
    // deleted elsewhere, or lost: the list tells
    if (reply.code === verdict.gone) await self.refresh()
  })
  async function fetchDetail(id: Id) {
    currentId.value = id
    await read(id)
    return find(id) ?? null
  }
  /** What another call told of a record. */
  const learn = (record: Fields) => outbox.learn(dataType, record, outbox.moment())

  /** A form that is saved again, since nobody answered the first time, gives the `tempId` by which it did so. */
  const create = whenOpen(async (input: Draft<Clean> & { tempId?: string }): Promise<Item | null> => {
    const { tempId = newId(kind.tempPrefix ?? 'temp_'), ...record } = input
    if (input.tempId && find(tempId)) return update({ ...(record as Draft<Clean>), id: tempId })
    const data = madeOf(kind, record)
    const outcome = await write({ dataType, operation: 'create', data, tempId })
    if (outcome.state === 'refused') return null
    // one answer is enough to show it
    if (outcome.state === 'saved') void read(tempId, { silent: true })
    return find(tempId) ?? clean({ ...data, id: tempId })
  })

  const seenOf = (record?: object) => ({ seen: Number(fieldsOf(record).version) || 0 })
  /**
   * How a change names its record: as the one that makes it does, while that still waits. Made again, it has its id. All
   * changes of a record name it alike, or they wouldn't go in order: also those of a form that is open on a deleted one.
   */
  function nameOf(id: Id): Id {
    const { tempId, id: known = id } = fieldsOf(find(id) ?? deleted(id))
    const makes = (change: Layer) => change.tempId === tempId && !sameId(change.data.id, known)
    const isMaking = isTempId(tempId) && waiting.value.some(makes)
    return isMaking ? tempId : (known as Id)
  }
  function deleted(id: Id) {
    const made = waiting.value.filter(({ operation }) => operation === 'create')
    const records = [...saved.value, ...made.map(({ data, tempId }): Fields => ({ ...data, tempId }))]
    return records.find(record => sameId(record.id, id) || record.tempId === id)
  }

  /**
   * Changes what is given, and sends what differs. A form gives as `before` the record that it opened with: another device
   * may have changed it since, and what nobody has read isn't overwritten.
   */
  const update = whenOpen(async ({ before: opened, ...input }: Update<Clean>): Promise<Item | null> => {
    const shown = find(input.id)
    const known = shown || opened ? { ...shown, ...opened, id: shown?.id ?? input.id } : undefined
    const id = nameOf(input.id)
    const { differing, before } = changedIn(kind, known, input)
    // what was refused is sent again: its user may have done what it asked for
    const isRefused = shown?.syncState === 'refused'
    if (shown && !isRefused && !Object.keys(differing).length) return shown
    const data: Fields = { id, ...differing, ...kind.adds?.(differing, { ...shown }) }
    const made = isTempId(data.next) && !find(data.next) ? { tempId: data.next } : {}
    // a long selection that moves to another day would push every text out of the history
    const noted = known && !outbox.isHeld() && keepVersion(dataType, known, differing)
    const outcome = await write({
      dataType,
      operation: 'update',
      data,
      ...made,
      ...(Object.keys(before).length && { before }),
      ...seenOf(known),
    })
    await noted // the app may be closed as soon as the user has read that it is saved
    if (outcome.state === 'saved' && made.tempId) void read(made.tempId, { silent: true })
    return outcome.state === 'refused' ? null : (find(id) ?? clean({ ...shown, ...data, id }))
  })

  /** Something that happens to a record and counts by itself: a check-in, say. The server is sent `data` as it stands. */
  const happen = whenOpen(async (id: Id, data: Fields) => {
    const event = { dataType, operation: 'update', data: { id: nameOf(id), ...data }, isEvent: true } as const
    return (await write(event)).state !== 'refused'
  })

  /** What was done here to each record, by whichever of its ids it was known then. */
  const done = computed(() => new Map(groupBy([...news.value, ...waiting.value], layer => recordOf(layer as Change))))
  /** Where a text of one's own lies over the record, what others wrote there meanwhile hasn't been seen. */
  function seenFieldsOf({ id, tempId }: Fields) {
    const seenFields: Record<string, string> = {}
    for (const { data, seen } of [tempId, id].flatMap(name => done.value.get(String(name)) ?? []))
      if (seen !== undefined) for (const name of Object.keys(data)) seenFields[name] ??= String(seen)
    return { seenFields }
  }

  const remove = whenOpen(async (id: Id) => {
    const shown = find(id)
    const noted = shown && !outbox.isHeld() && keepVersion(dataType, shown)
    const seen = { ...seenOf(shown), ...seenFieldsOf(fieldsOf(shown)) }
    const outcome = await write({ dataType, operation: 'delete', data: { id: nameOf(id) }, ...seen })
    await noted
    return outcome.state !== 'refused'
  })

  function reset() {
    hold([])
    isOpen = isKnown = false
    currentId.value = ''
    loading.value = false
    failed.value = false
  }

  const self: KnownKind = {
    calls,
    read: () => list.value,
    opened: () => open(),
    isBehind: () => isBehind,
    open: async () => (await openList()) && isKnown,
    find,
    payload: record => kind.payload({ ...record }),
    named: Object.values(kind.references ?? {}),
    update: input => update(input as { id: Id } & Partial<Clean>),
    async refresh() {
      const before = answers
      await startList('', query.value, { silent: true })
      return answers > before
    },
    async regain(id) {
      if (!(await self.refresh())) return undefined
      // in the list, or made again meanwhile
      return saved.value.some(record => sameId(record.id, id)) && !untold.has(String(id))
    },
    saved: (change, id) => kind.saved?.(change, find(id) ?? clean({ ...change.data, id })),
  }
  kinds.set(dataType, self)

  return {
    list,
    current,
    loading,
    failed,
    isBeginning,
    find,
    setRecords,
    fetchList,
    openList,
    fetchDetail,
    learn,
    create,
    update,
    remove,
    happen,
    reset,
  }
}
