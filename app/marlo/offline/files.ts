// Pictures and recordings of records that can be written without a network. A file has a name at once, by which its
// record holds it, and is uploaded meanwhile. What isn't up when the record is sent goes first; then its address takes
// the name's place.
import { shallowReactive } from 'vue'
import type { QueuedChange } from '#core/change'
import type { Envelope } from '#core/value'
import { isOk } from '#core/value'
import { newId } from '@/marlo/helper/ids'
import { sendFile } from '@/marlo/request/direct'
import { userChanged } from '@/marlo/seams'
import { signedInUser } from '@/marlo/session/session'
import { openFile, pathOf } from '@/phone/files'
import { kept } from '@/phone/kept'
import { keptFiles } from '@/phone/kept-files'

const prefix = 'kept_'
const everyName = /kept_\d+_\w+/g
const namesIn = (value: unknown) => JSON.stringify(value)?.match(everyName) ?? []
const day = 86_400_000

/** A file until it is uploaded, its address from then on. */
type Kept = { content: Blob; directory: string } | { address: string } | undefined

/** What files are shown by. */
const paths = shallowReactive(new Map<string, string>())
const addresses = new Map<string, string>()
const underway = new Map<string, Promise<Envelope<string> | false>>()

/** Takes a local file; answers its name. Rejects when the device is full. */
export async function keepFile(path: string, directory: string) {
  const name = newId(prefix)
  await keptFiles.set(name, { content: await openFile(path), directory })
  paths.set(name, path)
  void upload(name)
  void tidy(Date.now() - day) // a form may still be open over a younger one
  return name
}

/** Where a picture or recording of a record can be had: for each page that shows one. */
export function fileUrl(path: string) {
  if (!path.startsWith(prefix)) return path
  if (!paths.has(path)) void findPath(path)
  return paths.get(path) ?? ''
}
async function findPath(name: string) {
  const kept = (await keptFiles.get(name)) as Kept
  if (kept && !paths.has(name)) paths.set(name, 'address' in kept ? kept.address : pathOf(kept.content))
}

function upload(name: string) {
  const running = underway.get(name) ?? send(name).finally(() => underway.delete(name))
  underway.set(name, running)
  return running
}
async function send(name: string): Promise<Envelope<string> | false> {
  try {
    const kept = (await keptFiles.get(name)) as Kept
    // a browser may have thrown it away: the rest of its record isn't lost for that
    let address = kept && 'address' in kept ? kept.address : ''
    if (kept && 'content' in kept) {
      const reply = await sendFile<string>('/infra/file/upload', pathOf(kept.content), { directory: kept.directory })
      if (!isOk(reply)) return reply
      address = reply.data
      await keptFiles.set(name, { address })
    }
    addresses.set(name, address)
    return { code: 0, msg: '', data: address }
  } catch {
    return false
  }
}

/** Uploads what a change names. Answers what stands in the way, if anything does: a refusal, or no answer in time. */
export async function uploadFiles({ data, userId }: QueuedChange, patience = 10_000): Promise<Envelope | false> {
  const names = namesIn(data).filter(name => !addresses.has(name))
  const done = { code: 0, msg: '', data: null }
  const user = signedInUser()
  if (!names.length || user === undefined) return done // the record's own call asks to sign in
  if (String(userId) !== String(user)) return false
  const tooLate = new Promise<false>(resolve => setTimeout(resolve, patience, false))
  const replies = await Promise.all(names.map(name => Promise.race([upload(name), tooLate])))
  const trouble = replies.find(reply => !isOk(reply))
  return trouble === undefined ? done : trouble
}

/** The same with addresses in place of the names of files that are uploaded. */
export function withAddresses<T>(value: T): T {
  if (!namesIn(value).length) return value
  return JSON.parse(JSON.stringify(value).replace(everyName, name => addresses.get(name) ?? name))
}

/** Drops what no waiting change of anybody names. */
async function tidy(before = Infinity) {
  const isOld = (name: string) => Number(name.split('_')[1]) < before
  try {
    const old = (await keptFiles.names()).filter(isOld)
    if (!old.length) return
    const needed = new Set([...(await kept.read('change:')).values()].flatMap(namesIn))
    await Promise.all(old.filter(name => !needed.has(name)).map(keptFiles.remove))
  } catch {} // there is nothing to be tidied where nothing is kept
}
userChanged.join(() => {
  paths.clear()
  void tidy()
})
