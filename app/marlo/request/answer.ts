import { fieldsOf } from '#core/value'
import { inSlices } from '@/phone/slices'

/** The server begins a new line with each record of a list, and nowhere else. */
const end = ',\n'
const few = 100

/** Reads the text of an answer. Of one with thousands of records that takes a while: it holds up nobody. */
export async function readAnswer(text: string): Promise<unknown> {
  const lines = text.split(end)
  if (lines.length <= few) return JSON.parse(text)
  const [first, last] = [lines.shift(), lines.pop()]
  const envelope = fieldsOf(JSON.parse(`${first}]}`))
  const data = envelope.data as unknown[]
  const pieces = Array.from({ length: Math.ceil(lines.length / few) }, (_, i) => lines.slice(i * few, (i + 1) * few))
  await inSlices(pieces, piece => data.push(...JSON.parse(`[${piece}]`)))
  data.push(JSON.parse(last!.slice(0, -']}'.length)))
  return envelope
}
