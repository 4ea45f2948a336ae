// A list begins with the device's copy of it, which is there without a network. What is told later is kept there.
import { ref } from 'vue'
import { type Fields, fieldsOf, type Id, isRecord } from '#core/value'
import { signedInUser } from '@/marlo/session/session'
import { drawn } from '@/phone/drawn'
import { inSlices } from '@/phone/slices'
import { type Deletions, deviceCopy } from './copies'
import type { Beginning, Kind } from './kinds'
import type { ShownList } from './list-shown'
import * as outbox from './outbox'

export type OpenedList<Clean extends { id: Id }> = ReturnType<typeof openedList<Clean>>

/** The same list, unless something stands in it that is no record. */
export const recordsIn = (rows: readonly unknown[]) => (rows.every(isRecord) ? rows : rows.map(fieldsOf))

/** `isLeft`: someone else has signed in, whom the list doesn't concern. */
export function openedList<Clean extends { id: Id }>(
  kind: Kind<Clean>,
  { told, beginning, isBeginning, setTold, isWhole, learnt, waiting, clean }: ShownList<Clean>,
  isLeft: () => boolean,
) {
  /** Up to which change of its kind the list holds; 0 where that isn't known. */
  let version = 0
  /** The ids of records that the server no longer tells of: they stay while they are being written to here. */
  let untold: ReadonlySet<string> = new Set()
  /** Should the server lose these deletions, the device gives them back. */
  let deleted: Deletions = {}
  /** The device held it, or the server has told it: from here on it may be said how many there are. */
  const isKnown = ref(false)
  function replace(rows: readonly Fields[], upTo: number, stillWritten: Iterable<string> = []) {
    setTold(rows)
    version = upTo
    untold = new Set(stillWritten)
    isKnown.value = true
  }

  /** What each long list begins with: looked for once, however often the same list is written and told. */
  const beginnings = new WeakMap<readonly Fields[], Beginning>()
  function beginningOf(rows: readonly Fields[]) {
    if (!kind.begin || rows.length < 100) return
    const known = beginnings.get(rows) ?? kind.begin(rows)
    beginnings.set(rows, known)
    return known
  }
  const showsNothing = () => !isKnown.value && !isBeginning.value && !isLeft()
  async function showBeginning({ list, ...figures }: Beginning = { list: [] }) {
    if (!list.length || !showsNothing()) return false
    const isTouched = learnt.value.length + waiting.value.length > 0 // the figures don't know of that
    beginning.value = { list, ...(!isTouched && figures) }
    await drawn()
    return true
  }
  /** A long list shows its first rows before the rest is worked through, which holds up nobody. */
  async function prepare(all: readonly Fields[]) {
    if (showsNothing()) await showBeginning(beginningOf(all))
    await inSlices(all, clean)
  }

  let isOpen = false
  /** Keys of what was learnt and stands in the list by now: the device drops it in the step that writes the copy. */
  const needless = new Set<string>()
  const copy = deviceCopy(kind.cacheKey ?? `tallora-${kind.dataType}-cache`, () => {
    if (!isOpen || !isWhole()) return
    const rows = told.value
    return { records: rows, version, untold: [...untold], deleted, needless, beginning: beginningOf(rows) }
  })
  async function readCopy() {
    if (kind.early) {
      const [found] = await Promise.all([kind.early(), outbox.opened()])
      await showBeginning(found)
    }
    const [found] = await Promise.all([copy.read(), outbox.opened()])
    const rows = recordsIn(found?.records ?? [])
    await prepare(rows)
    if (isLeft() || isOpen) return
    // the server may have been faster
    deleted = found?.deleted ?? {}
    if (found && !isKnown.value) replace(rows, found.version, found.untold)
    else if (!isKnown.value) told.value = (kind.firsts ?? []).map(fieldsOf)
    isOpen = true
  }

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
  void open()
  /** What is done before the device's copy has been read waits for that; afterwards it shows at once. */
  const whenOpen =
    <Values extends unknown[], Result>(work: (...values: Values) => Promise<Result>) =>
    async (...values: Values) => {
      const opening = open()
      if (opening) await opening
      return work(...values)
    }

  function close() {
    setTold([])
    deleted = {}
    isOpen = isKnown.value = false
  }

  return {
    version: () => version,
    untold: () => untold,
    deleted: () => deleted,
    rememberDeleted(now: Deletions) {
      deleted = now
    },
    isKnown,
    replace,
    prepare,
    showBeginning,
    needless,
    save: copy.save,
    open,
    whenOpen,
    close,
  }
}
