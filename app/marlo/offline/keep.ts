// What the device alone holds is kept, whatever of the server's has to give way for it.
import { listKeys } from '#core/storage-keys'
import { fieldsOf, type Id, toNumber } from '#core/value'
import { lastUser } from '@/marlo/session/session'
import { toast } from '@/phone/feedback'
import { type Entry, kept } from '@/phone/kept'
import { keptFiles } from '@/phone/kept-files'

/** Where something of the present user's stands that exists on this device alone. */
export const ownKey = (name: string) => `own:${lastUser() ?? ''}:${name}`
/** How the keys begin under which a user's lists stand: the server has all of it. */
export const copiesOf = (user: Id) => ['list', 'part', 'news'].map(kind => `${kind}:${user}:`)
/** How the names of files begin that the server has, too: their addresses. */
export const sentFiles = '/api/infra/file/'

let isWarned = false
/** Once a run: it will be full for a while. */
export function tellFull() {
  if (!isWarned) toast('手机存储空间不足，没有网络时可能看不到全部内容', { duration: 3000 })
  isWarned = true
}
export const isFull = (error: unknown) => Object(error).name === 'QuotaExceededError'

/** Writes something. What the server has makes room for it on a full device; rejects when there is too little of that. */
export async function withRoom<T>(write: () => Promise<T>, size: () => number): Promise<T> {
  for (let made = 0; ; ) {
    try {
      return await write()
    } catch (error) {
      const more = isFull(error) && (await makeRoom(size() - made))
      if (!more) throw error
      made += more
    }
  }
}
export const keep = (entries: readonly Entry[]) =>
  withRoom(
    () => kept.write(entries),
    () => JSON.stringify(entries).length,
  )

let making: Promise<number> | undefined
/** For all who find the device full at the same moment. Answers how many characters there is room for now. */
function makeRoom(size: number) {
  making ??= dropOldest(size).finally(() => {
    making = undefined
  })
  return making
}
/** Lets go what the server has: files first, then the list that was written longest ago, unless all of them wouldn't do. */
async function dropOldest(size: number) {
  const files = await keptFiles.size(sentFiles)
  if (files) {
    await keptFiles.clear(sentFiles)
    return files
  }
  const writtenAt = ([, head]: [string, unknown]) => toNumber(fieldsOf(head).writtenAt)
  const [oldest] = [...(await kept.read('list:'))].sort((a, b) => writtenAt(a) - writtenAt(b))
  if (!oldest || size > (await kept.size('part:'))) return 0
  tellFull()
  const [, user = '', name = ''] = oldest[0].split(':')
  const keys = listKeys(user, name)
  const room = await kept.size(...keys)
  await kept.clear(...keys)
  return room
}
