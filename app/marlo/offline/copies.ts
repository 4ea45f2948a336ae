// Copies of lists on the device: there at once and without a network, corrected by the server.
import { type Ref, watch } from 'vue'
import { listKeys } from '#core/storage-keys'
import { type Fields, fieldsOf, idOf, listOf, toNumber } from '#core/value'
import { newId } from '@/marlo/helper/ids'
import { userChanged } from '@/marlo/seams'
import { followUser } from '@/marlo/session/device'
import { lastUser, signedInUser } from '@/marlo/session/session'
import { onAppHide } from '@/phone/hooks'
import { type Entry, kept } from '@/phone/kept'
import { isFull, tellFull } from './keep'
import { takeOver } from './old-storage'

/** Which records were deleted, here or elsewhere, and at which count of changes the server told so. */
export type Deletions = Readonly<Record<string, number>>

/** A list as the server told it. */
export interface Copy {
  records: readonly unknown[]
  /** Up to which change of its kind; 0 where that isn't known. */
  version: number
  /** The ids of those that it told of before, and no longer: they are still being written to here. */
  untold?: readonly string[]
  /** Those of the last weeks. */
  deleted?: Deletions
  /** Of a long one, what the start page's first script finds. */
  beginning?: object | undefined
}
interface Part {
  name: string
  records: readonly unknown[]
}

const soon = 1000
/** Copies that have changed. They are written soon, or when the user leaves the app, which may be closed then. */
const unwritten = new Set<() => Promise<void>>()
let timer: ReturnType<typeof setTimeout> | undefined
/** Writes them now. */
export async function writeCopies() {
  clearTimeout(timer)
  timer = undefined
  const writes = [...unwritten]
  unwritten.clear()
  await Promise.all(writes.map(write => write()))
}
onAppHide(() => void writeCopies())
userChanged.join(() => unwritten.clear())

const idAt = (records: readonly unknown[], i = 0) => idOf(fieldsOf(records[i]).id)
const hundreds = (records: readonly unknown[]) =>
  Array.from({ length: Math.ceil(records.length / 100) }, (_, i) => records.slice(i * 100, i * 100 + 100))

/**
 * Cuts a list into parts, of which only those that changed are written. So it is cut where it was cut before, unless a part
 * would become very small or large.
 */
function cut(records: readonly unknown[], before: readonly Part[]): Part[] {
  const known = new Map(before.map(part => [idAt(part.records), part]))
  const starts = records.length ? [0] : []
  for (let i = 50; known.size && i < records.length; i++)
    if (i - starts.at(-1)! >= 50 && known.has(idAt(records, i))) starts.push(i)
  const runs = starts.map((start, i) => records.slice(start, starts[i + 1]))
  return runs
    .flatMap(run => (run.length > 200 ? hundreds(run) : [run]))
    .map(run => {
      const part = known.get(idAt(run))
      const isSame = part?.records.length === run.length && run.every((record, i) => record === part.records[i])
      return isSame ? part : { name: newId(''), records: run }
    })
}

/**
 * The device's copy of a list. After `save` it is written soon, and of that only what has changed. `state` tells what to
 * write, and which keys the copy makes needless; nothing, as long as there is nothing to keep.
 */
export function deviceCopy(key: string, state: () => (Copy & { needless?: Set<string> }) | undefined) {
  let parts: readonly Part[] = []
  /** The list that is cut into these: as long as nothing changes in it, it isn't gone through again. */
  let whole: readonly unknown[] | undefined
  /** Of the copy that stood on the device when this window last saw it. */
  let version = 0

  async function read(): Promise<Copy | undefined> {
    const user = signedInUser()
    if (user === undefined) return
    await takeOver(user)
    const [headAt, partAt] = listKeys(user, key)
    const found = await kept.read(headAt, partAt).catch(() => new Map<string, unknown>())
    const head = found.get(headAt)
    const names = listOf(fieldsOf(head).parts).map(String)
    if (!head || !names.every(name => found.has(partAt + name))) return
    parts = names.map(name => ({ name, records: listOf(found.get(partAt + name)) }))
    version = toNumber(fieldsOf(head).version)
    const untold = listOf(fieldsOf(head).untold).map(String)
    const { deleted } = fieldsOf(head) as Partial<Copy>
    whole = parts.flatMap(({ records }) => records)
    return { records: whole, version, ...(untold.length && { untold }), ...(deleted && { deleted }) }
  }

  /** What has to be written where `head` stands now. A newer list that another window has written meanwhile stays. */
  function* entriesOf(copy: Copy, head: Fields, [headAt, partAt]: ReturnType<typeof listKeys>): Iterable<Entry> {
    const found = toNumber(head.version)
    const isNewer = found > copy.version && found !== version
    version = isNewer ? found : copy.version
    if (isNewer) return
    const old = new Set(listOf(head.parts).map(String))
    for (const { name, records } of parts) if (!old.delete(name)) yield [partAt + name, records]
    for (const name of old) yield [partAt + name, undefined]
    const { untold, deleted, beginning } = copy
    yield [headAt, { version, writtenAt: Date.now(), parts: parts.map(({ name }) => name), untold, deleted, beginning }]
  }
  async function write() {
    // another window let someone else in, or this user out: nothing of what was here is left behind
    if (followUser() || signedInUser() === undefined) return
    const copy = state()
    if (!copy) return
    const needless = [...(copy.needless ?? [])]
    const places = listKeys(lastUser() ?? '', key)
    if (copy.records !== whole) parts = cut(copy.records, parts)
    whole = copy.records
    try {
      await kept.change(places[0], function* (head) {
        for (const each of needless) yield [each, undefined]
        yield* entriesOf(copy, fieldsOf(head), places)
      })
      for (const key of needless) copy.needless?.delete(key)
    } catch (error) {
      if (isFull(error)) tellFull()
    }
  }
  function save() {
    unwritten.add(write)
    timer ??= setTimeout(writeCopies, soon)
  }
  return { read, save }
}

/** How a list that `rememberList` keeps is asked for: nobody has to wait for the answer, or to hear that there is none. */
export const remembered = { isKept: true, isUncovered: true } as const
interface StoreList {
  list: Ref
  setRecords(records: unknown[]): void
  /** Keys that the copy makes needless. */
  needless?: Set<string>
}
/**
 * For a list that is written only online, and is needed without a network too: it begins with the device's copy. Answers
 * whether there is one.
 */
export function rememberList(key: string, { list, setRecords, needless = new Set() }: StoreList) {
  const copy = deviceCopy(key, () => ({ records: list.value, version: 0, needless }))
  let known = list.value
  watch(list, value => value !== known && copy.save())
  return copy.read().then(found => {
    if (found && list.value === known) {
      setRecords([...found.records])
      known = list.value
    } // else the server was faster
    return found !== undefined
  })
}
