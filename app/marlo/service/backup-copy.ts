// The backup as it lies on the device, and as a file. Both are written in pieces: ten years at once would hold up the screen.
import { toDateString } from '#core/date'
import { type Fields, fieldsOf, listOf, textOf } from '#core/value'
import { ownKey, withRoom } from '@/marlo/offline/keep'
import { saveFile } from '@/phone/files'
import { type Entry, kept } from '@/phone/kept'

/** Its pieces stand under keys that begin like this one. */
export const backupSlot = 'tallora-local-backup'

/** So many records at once take no time that anybody feels. */
const few = 100
/** An empty list is a piece, too. */
function* piecesOf(data: unknown): Generator<{ name: string; records: unknown[] }> {
  for (const [name, list] of Object.entries(fieldsOf(data))) {
    const records = listOf(list)
    for (let i = 0; i === 0 || i < records.length; i += few) yield { name, records: records.slice(i, i + few) }
  }
}

/** Takes the place of the one before, all or nothing. Rejects when the device is full. */
export function keepBackup({ data, ...head }: Fields, place = ownKey(backupSlot)) {
  const own = `${place}:${Date.now()}:`
  function* entries(before: unknown): Iterable<Entry> {
    const pieces: string[] = []
    for (const piece of piecesOf(data)) {
      const key = own + pieces.length
      pieces.push(key)
      yield [key, piece]
    }
    yield [place, { ...head, pieces }]
    for (const key of listOf(fieldsOf(before).pieces).map(String)) if (!pieces.includes(key)) yield [key, undefined]
  }
  return withRoom(
    () => kept.change(place, entries),
    () => JSON.stringify(data).length,
  )
}

const readHead = async () => fieldsOf(await kept.get(ownKey(backupSlot)))
const timeOf = ({ meta }: Fields) => textOf(fieldsOf(meta).backupTime)
/** When the one on the device was made, as ISO text; '' for none. */
export const backupTime = async () => timeOf(await readHead())

/** The one on the device; nothing is in it when there is none. */
export async function keptBackup(): Promise<Fields> {
  const { pieces, ...head } = await readHead()
  if (!pieces) return head // by an earlier version of the app, in one piece
  const data: Record<string, unknown[]> = {}
  for (const key of listOf(pieces)) {
    const { name, records } = fieldsOf(await kept.get(String(key)))
    if (!name) throw new Error('another window has just replaced it')
    data[String(name)] = [...(data[String(name)] ?? []), ...listOf(records)]
  }
  return { ...head, data }
}

/** Saves it among the user's files. */
export async function writeBackup({ data, ...head }: Fields) {
  const texts = [JSON.stringify(head).slice(0, -1), ',"data":{']
  let last: string | undefined
  for (const { name, records } of piecesOf(data)) {
    const isNew = name !== last
    if (isNew) texts.push(`${last === undefined ? '' : '],'}${JSON.stringify(name)}:[`)
    texts.push((isNew ? '' : ',') + JSON.stringify(records).slice(1, -1))
    last = name
    await new Promise(resolve => setTimeout(resolve)) // taps come in between
  }
  const day = toDateString(timeOf(head)).replaceAll('-', '')
  saveFile(`tallora_backup_${day}.json`, new Blob([...texts, last === undefined ? '}}' : ']}}']))
}
