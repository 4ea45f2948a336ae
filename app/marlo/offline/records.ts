// What a store of an offline-first kind gets: its list, and the writes to it. Each store gives its differences (`Kind`) and
// adds what is its own. The list itself is made in three steps: `list-shown`, `list-opened`, `list-fetched`.
import { computed, ref } from 'vue'
import { type Change, isTempId, type Layer, recordOf, type SyncState, verdict } from '#core/change'
import { declaredKinds, partsOf } from '#core/kinds'
import { isOwn } from '#core/rights'
import {
  type Draft,
  type Fields,
  fieldsOf,
  groupBy,
  type Id,
  isRecord,
  sameId,
  settleNames,
  toNumber,
} from '#core/value'
import { newId } from '@/marlo/helper/ids'
import type { CallOptions } from '@/marlo/request'
import { type Kind, type KnownKind, kinds } from './kinds'
import { fetchedList } from './list-fetched'
import { openedList } from './list-opened'
import { shownList } from './list-shown'
import * as outbox from './outbox'
import { addedTo, changedIn, madeOf } from './payloads'
import { noteRead } from './taken'
import { keepVersion } from './versions'
import { write } from './write'

/** `former`: how the history knows a record that the list may no longer have. */
export type Update<Item> = { id: Id; before?: object | undefined; former?: Fields | undefined } & Draft<Item>

export function offlineRecords<Clean extends { id: Id }>(kind: Kind<Clean>) {
  type Item = Clean & SyncState
  const { dataType, calls } = kind
  const { one } = declaredKinds.get(dataType) ?? {}

  /** Someone else has signed in since, and has a list of his own. */
  const isLeft = () => kinds.get(dataType) !== self
  const shownPart = shownList(kind)
  const opened = openedList(kind, shownPart, isLeft)
  const fetched = fetchedList(kind, shownPart, opened, isLeft)
  const { learnt, waiting, onServer, clean, list, find } = shownPart
  const { isKnown, open, whenOpen } = opened
  const { openList, refresh } = fetched

  const currentId = ref<Id>('')
  const current = computed(() => find(currentId.value) ?? null)

  /** Asks the server for a record as it is now. Without an answer it stays as the device has it. */
  const read = whenOpen(async (id: Id, options: CallOptions = {}) => {
    const known = find(id)?.id ?? id
    if (isTempId(known)) return
    const askedAt = outbox.stamp()
    const reply = await calls.detail(known, { isKept: true, timeout: 10_000, ...options })
    if (!reply || isLeft()) return
    // the list may have told a newer one meanwhile
    const isOld = toNumber(fieldsOf(reply.data).version) < toNumber(fieldsOf(find(id)).version)
    // somebody else's that he shares has no place in this list
    if (reply.code === 0 && isRecord(reply.data) && isOwn(reply.data) && !isOld) noteRead(dataType, reply.data, askedAt)
    // deleted elsewhere, or lost: the list tells
    if (reply.code === verdict.gone) await refresh()
  })
  async function fetchDetail(id: Id) {
    currentId.value = id
    await read(id)
    return find(id) ?? null
  }
  /** What another call told of a record. */
  const learn = (record: Fields) => noteRead(dataType, record, outbox.stamp())

  /** A second budget of the same month, say, of which there can be but one: it is added to the first, if there is one. */
  function addToFirst(made: Fields): Promise<Item | null> | undefined {
    const first = one && list.value.find(each => one.every(name => sameId(fieldsOf(each)[name], made[name])))
    return first && update({ ...(addedTo(kind, first, made) as Draft<Clean>), id: first.id })
  }

  /** A form that is saved again, since nobody answered the first time, gives the `tempId` by which it did so. */
  const create = whenOpen(async (input: Draft<Clean> & { tempId?: string }): Promise<Item | null> => {
    const { tempId = newId(kind.tempPrefix ?? 'temp_'), ...record } = input
    if (input.tempId && find(tempId)) return update({ ...(record as Draft<Clean>), id: tempId })
    const data = madeOf(kind, record)
    const added = addToFirst(data)
    if (added) return added
    const outcome = await write({ dataType, operation: 'create', data, tempId })
    if (outcome.state === 'refused') return null
    // it shows already: what the server added to it may come later
    if (outcome.state === 'saved') void read(tempId, { silent: true })
    return find(tempId) ?? clean({ ...data, id: tempId })
  })

  /**
   * By which id a change names its record. All changes of a record name it alike, or they wouldn't go out in order: as long
   * as the one that makes it waits, by the temporary id, and then by the server's. A record that is made anew keeps the
   * server's id that it had.
   */
  function idForChange(id: Id): Id {
    const { tempId, id: known = id } = fieldsOf(find(id) ?? beforeDeletion(id))
    const makes = (change: Layer) => change.tempId === tempId && !sameId(change.data.id, known)
    const isMaking = isTempId(tempId) && waiting.value.some(makes)
    return isMaking ? tempId : (known as Id)
  }
  /** A form may still be open over a record whose deletion waits here: as the server has it, or as it will be made. */
  function beforeDeletion(id: Id) {
    const made = waiting.value.filter(({ operation }) => operation === 'create')
    const records = [...onServer.value, ...made.map(({ data, tempId }): Fields => ({ ...data, tempId }))]
    return records.find(record => sameId(record.id, id) || record.tempId === id)
  }

  const versionSeen = (record?: object) => ({ seen: Number(fieldsOf(record).version) || 0 })
  /**
   * Changes what is given, and sends what differs. A form gives as `before` the record that it opened with: another device
   * may have changed it since, and what nobody has read isn't overwritten.
   */
  const update = whenOpen(({ before, former, ...input }: Update<Clean>): Promise<Item | null> => {
    const shown = find(input.id)
    return shown ? updateListed(shown, input, before) : updateUnlisted(input, before, former)
  })
  function updateListed(shown: Item, input: Fields & { id: Id }, atOpening?: object) {
    const known = { ...shown, ...atOpening, id: shown.id }
    const changed = changedIn(kind, known, input)
    // what was refused is sent again: its user may have done what it asked for
    const isNeedless = shown.syncState !== 'refused' && !Object.keys(changed.differing).length
    return isNeedless ? Promise.resolve(shown) : writeUpdate(input.id, known, changed, toBeMadeBeside(shown))
  }
  /** The next of a repeating task, as long as that was only ticked here: should no such be made, its user has written in this. */
  function toBeMadeBeside(shown: Item) {
    const isOwnMaking = ({ operation, tempId }: Layer) => operation === 'create' && tempId === shown.id
    return isTempId(shown.id) && !waiting.value.some(isOwnMaking) ? asTold({ ...shown }) : undefined
  }
  /** One that the list no longer has: deleted while its form was open, say, or brought back from the history. */
  function updateUnlisted(input: Fields & { id: Id }, atOpening?: object, former?: Fields) {
    const gone = atOpening ?? former
    const now = gone && settleNames({ ...gone, ...input }, { ...gone }, kind.names)
    const added = now && one && addToFirst(madeOf(kind, now))
    if (added) return added // another one had taken its place
    const known = atOpening && { ...atOpening, id: input.id }
    const own: Fields | undefined = atOpening && isOwn(atOpening) ? { ...atOpening } : former
    return writeUpdate(input.id, known, changedIn(kind, known, input), own && asTold(own))
  }
  /** A page's record as the server tells it: there everything stands under one name. */
  function asTold({ syncState: _state, syncError: _error, ...record }: Fields): Fields {
    const twice = new Set<string>(kind.names?.flat())
    const once = Object.entries(record).filter(([name]) => !twice.has(name))
    return { ...Object.fromEntries(once), ...kind.payload(record) }
  }
  /** `known`: the record as its user had it before him. `former`: as it shows again, where the list no longer has it. */
  async function writeUpdate(
    name: Id,
    known: { id: Id } | undefined,
    { differing, before }: ReturnType<typeof changedIn>,
    former?: Fields,
  ): Promise<Item | null> {
    const shown = find(name)
    const id = idForChange(name)
    const data: Fields = { id, ...differing, ...kind.adds?.(differing, { ...shown }) }
    // a repeating task that is ticked makes the next one
    const made = isTempId(data.next) && !find(data.next) ? { tempId: data.next } : {}
    // a long selection that moves to another day would push every text out of the history
    const versionKept = known && !outbox.isBatch() && keepVersion(dataType, known, differing)
    const outcome = await write({
      dataType,
      operation: 'update',
      data,
      ...(former && { former }),
      ...made,
      ...(Object.keys(before).length && { before }),
      ...versionSeen(known),
    })
    await versionKept // the app may be closed as soon as the user has read that it is saved
    if (outcome.state === 'saved' && made.tempId) void read(made.tempId, { silent: true })
    return outcome.state === 'refused' ? null : (find(id) ?? clean({ ...shown, ...data, id }))
  }

  /** Something that happens to a record and counts by itself: a check-in, say. The server is sent `data` as it stands. */
  const happen = whenOpen(async (id: Id, data: Fields) => {
    const event = { dataType, operation: 'update', data: { id: idForChange(id), ...data }, isEvent: true } as const
    return (await write(event)).state !== 'refused'
  })

  /** What was done here to each record, by whichever of its ids it was known then. */
  const changesOf = computed(
    () => new Map(groupBy([...learnt.value, ...waiting.value], layer => recordOf(layer as Change))),
  )
  /**
   * A text that was written here hides what others have written in its field since. Who deletes the record hasn't read that:
   * so the server is told which version of such fields he had seen.
   */
  function seenFieldsOf({ id, tempId }: Fields) {
    const seenFields: Record<string, string> = {}
    for (const { data, seen } of [tempId, id].flatMap(name => changesOf.value.get(String(name)) ?? []))
      if (seen !== undefined) for (const name of Object.keys(data)) seenFields[name] ??= String(seen)
    return { seenFields }
  }
  /** So it is with what others have written in its parts: that goes with it only where it was told here. */
  function seenPartsOf() {
    // who has made a page here, and was told of no lines yet, knows of none that others have written there
    const told = partsOf(dataType).map(type => [type, String(kinds.get(type)?.version() || fetched.upTo())])
    return { seenParts: Object.fromEntries(told) as Record<string, string> }
  }

  const remove = whenOpen(async (id: Id) => {
    const shown = find(id)
    const versionKept = shown && !outbox.isBatch() && keepVersion(dataType, shown)
    const seen = { ...versionSeen(shown), ...seenFieldsOf(fieldsOf(shown)), ...seenPartsOf() }
    const outcome = await write({ dataType, operation: 'delete', data: { id: idForChange(id) }, ...seen })
    await versionKept
    return outcome.state !== 'refused'
  })

  function reset() {
    opened.close()
    fetched.reset()
    currentId.value = ''
  }

  const self: KnownKind = {
    calls,
    read: () => list.value,
    opened: () => open(),
    begin: records => opened.showBeginning({ list: records }),
    isKnown: () => isKnown.value,
    version: opened.version,
    isBehind: () => fetched.isBehind.value,
    openList: async options => (await openList(options)) && isKnown.value,
    find,
    findGone: shownPart.findGone,
    hasGone: shownPart.hasGone,
    payload: record => kind.payload({ ...record }),
    clean,
    changedIn: (known, input) => changedIn(kind, known, input),
    update: input => update(input as { id: Id } & Partial<Clean>),
    refresh,
    regain: fetched.regain,
    saved: (change, id) => kind.saved?.(change, find(id) ?? clean({ ...change.data, id })),
  }
  kinds.set(dataType, self)

  return {
    list,
    current,
    loading: fetched.loading,
    failed: fetched.failed,
    beginning: shownPart.beginning,
    isBeginning: shownPart.isBeginning,
    isKnown,
    find,
    setRecords: fetched.setRecords,
    fetchList: fetched.fetchList,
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
