// Pictures and recordings of records that can be written without a network. A file has a name at once, by which its
// record holds it, and is uploaded meanwhile. What isn't up when the record is sent goes first; then its address takes
// the name's place. The content stays here under that: what was added here is seen and heard without a network, too.
import { shallowReactive } from 'vue'
import type { DataType, QueuedChange } from '#core/change'
import { declaredKinds } from '#core/kinds'
import type { Envelope } from '#core/value'
import { isOk } from '#core/value'
import { newId } from '@/marlo/helper/ids'
import { sendFile } from '@/marlo/request/direct'
import { userChanged } from '@/marlo/seams'
import { signedInUser } from '@/marlo/session/session'
import { toast } from '@/phone/feedback'
import { openFile, pathOf } from '@/phone/files'
import { kept } from '@/phone/kept'
import { keptFiles } from '@/phone/kept-files'
import { isFull, sentFiles, withRoom } from './keep'

const prefix = 'kept_'
const everyName = /kept_\d+_\w+/g
const namesIn = (value: unknown) => JSON.stringify(value)?.match(everyName) ?? []
/** The same value, where `how` has changed what stands in the fields of a kind that hold files. */
function withFiles<T>(dataType: DataType, value: T, how: (files: string) => string): T {
  const fields = declaredKinds.get(dataType)?.files
  if (!fields || !namesIn(value).length) return value
  const isFile = (name: string, inner: unknown): inner is string => fields.includes(name) && typeof inner === 'string'
  return JSON.parse(JSON.stringify(value), (name, inner) => (isFile(name, inner) ? how(inner) : inner))
}
function filesOf({ dataType, data, before }: QueuedChange) {
  const found: string[] = []
  withFiles(dataType, [data, before], files => {
    found.push(...namesIn(files))
    return files
  })
  return found
}
const day = 86_400_000
/** The server drops what nothing has named for thirty days: of a form that was left for longer it goes up again. */
const surelyThere = 25 * day

interface Kept {
  directory?: string
  /** Until it is uploaded. */
  content?: Blob
  /** From then on. */
  address?: string
  sentAt?: number
}
const find = (name: string) => keptFiles.get(name) as Promise<Kept | undefined>
const contentAt = (address: string) => keptFiles.get(address) as Promise<Blob | undefined>

/** What files are shown by. */
const paths = shallowReactive(new Map<string, string>())
const addresses = new Map<string, string>()
const underway = new Map<string, Promise<Envelope<string> | false>>()

/** Takes a local file; answers by what its record holds it. Nothing, when it had to be refused: the user was told why. */
export async function keepFile(path: string, directory: string) {
  const name = newId(prefix)
  const content = await openFile(path)
  try {
    await withRoom(
      () => keptFiles.set(name, { content, directory }),
      () => content.size,
    )
  } catch (error) {
    return uploadAtOnce(path, directory, isFull(error))
  }
  paths.set(name, path)
  void upload(name)
  if (!isTidied) void tidy(Date.now() - day) // a form may still be open over a younger one
  isTidied = true
  return name
}

/** For what can't be kept: the device is full, or the browser keeps no files, as in some private windows. */
async function uploadAtOnce(path: string, directory: string, isDeviceFull: boolean) {
  const reply = await sendFile<string>('/infra/file/upload', path, { directory }).catch(() => false as const)
  if (isOk(reply)) {
    paths.set(reply.data, path)
    return reply.data
  }
  const reason = isDeviceFull ? '手机存储空间不足，未能保存' : '这个浏览器窗口不能保存文件，请联网后重试'
  toast((reply && reply.msg) || reason, { duration: 3000 })
}

/** Where a picture or recording of a record can be had: for each page that shows one. Nowhere, until that is known. */
export function fileUrl(path: string) {
  if (!path.startsWith(prefix) && !path.startsWith(sentFiles)) return path
  if (!paths.has(path)) void findPath(path)
  return paths.get(path) ?? ''
}
async function findPath(name: string) {
  let address = name.startsWith(prefix) ? '' : name
  let content: Blob | undefined
  try {
    if (!address) ({ address = '', content } = { ...(await find(name)) })
    if (address) content = await contentAt(address)
  } catch {} // a browser that keeps nothing
  const path = content ? pathOf(content) : address
  if (path && !paths.has(name)) paths.set(name, path)
}

function upload(name: string) {
  const running = underway.get(name) ?? uploadOnce(name).finally(() => underway.delete(name))
  underway.set(name, running)
  return running
}
async function uploadOnce(name: string): Promise<Envelope<string> | false> {
  try {
    // a browser may have thrown the file away: its record is sent all the same
    let { address = '', content, directory = '', sentAt = Infinity } = { ...(await find(name)) }
    if (Date.now() - sentAt > surelyThere) content = await contentAt(address)
    if (content) {
      const reply = await sendFile<string>('/infra/file/upload', pathOf(content), { directory })
      if (!isOk(reply)) return reply
      address = reply.data
      await keptFiles.set(address, content).catch(() => {}) // on a full device the server's will do
      await keptFiles.set(name, { address, directory, sentAt: Date.now() })
      const path = paths.get(name)
      if (path) paths.set(address, path) // whoever is hearing it hears on
    }
    addresses.set(name, address)
    return { code: 0, msg: '', data: address }
  } catch {
    return false
  }
}

/** Whether it names no file that is still to be uploaded. */
export const isUploaded = (change: QueuedChange) => filesOf(change).every(name => addresses.has(name))

/** Uploads what a change names. Answers what stands in the way, if anything does: a refusal, or no answer in time. */
export async function uploadFiles(change: QueuedChange, patience = 10_000): Promise<Envelope | false> {
  const names = filesOf(change).filter(name => !addresses.has(name))
  const done = { code: 0, msg: '', data: null }
  const user = signedInUser()
  if (!names.length || user === undefined) return done // the record's own call asks to sign in
  if (String(change.userId) !== String(user)) return false
  const tooLate = new Promise<false>(resolve => setTimeout(resolve, patience, false))
  const replies = await Promise.all(names.map(name => Promise.race([upload(name), tooLate])))
  const trouble = replies.find(reply => !isOk(reply))
  return trouble === undefined ? done : trouble
}

/** What a change says, with addresses in place of the names of files that are uploaded. */
export const withAddresses = <T>(dataType: DataType, value: T) =>
  withFiles(dataType, value, files => files.replace(everyName, name => addresses.get(name) ?? name))

let isTidied = false
/** Drops what no waiting change, half-written form or earlier version of anybody names. */
async function tidy(before = Infinity) {
  const isOld = (name: string) => Number(name.split('_')[1]) < before
  try {
    const old = (await keptFiles.names(prefix)).filter(isOld)
    if (!old.length) return
    const needed = new Set([...(await kept.read('change:', 'own:')).values()].flatMap(namesIn))
    await Promise.all(old.filter(name => !needed.has(name)).map(keptFiles.remove))
  } catch {} // there is nothing to be tidied where nothing is kept
}
userChanged.join(() => {
  paths.clear()
  void tidy()
  void keptFiles.clear(sentFiles).catch(() => {})
})
