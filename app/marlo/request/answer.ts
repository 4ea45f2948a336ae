import { type Fields, fieldsOf, listOf } from '#core/value'
import { inSlices } from '@/phone/slices'

/** The server begins a new line with each record of a list, and nowhere else. */
const end = ',\n'
/** So much is parsed at once. */
const some = 64 * 1024

async function* textOf(body: ReadableStream<Uint8Array>): AsyncGenerator<string, void> {
  const decoder = new TextDecoder()
  const reader = body.getReader()
  for (;;) {
    const { done, value } = await reader.read()
    if (done) return yield decoder.decode()
    for (let i = 0; i < value.length; i += some) yield decoder.decode(value.subarray(i, i + some), { stream: true })
  }
}

/**
 * Reads an answer while it comes. One with thousands of records takes a while, which holds up nobody; `each` is done with
 * every one of them meanwhile.
 */
export async function readAnswer({ body }: Response, each: (record: unknown) => unknown = () => {}) {
  let text = ''
  let envelope: Fields | undefined
  const records: unknown[] = []
  /** The first lines begin with the envelope, which is closed behind them; all others are records alone. */
  const take = async (lines: string) => {
    const rows = envelope ? JSON.parse(`[${lines}]`) : listOf((envelope = fieldsOf(JSON.parse(`${lines}]}`))).data)
    await inSlices(rows as unknown[], record => records.push(record) && each(record))
  }
  for await (const more of body ? textOf(body) : []) {
    text += more
    const last = text.length > some ? text.lastIndexOf(end) : -1
    if (last < 0) continue
    const lines = text.slice(0, last)
    text = text.slice(last + end.length)
    await take(lines)
  }
  if (!envelope) return JSON.parse(text) as unknown // a short one came whole
  await take(text.slice(0, -']}'.length))
  return { ...envelope, data: records }
}
