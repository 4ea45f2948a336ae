// Answers that may be long: they come value by value, as records' `each` gives them.
import { Readable } from 'node:stream'

const piece = 64 * 1024

type Turn = (read: () => string) => Promise<string>

/** Such an answer with what stands beside `data` in it. */
export class Listing {
  constructor(
    readonly about: object,
    readonly rows: Iterator<unknown>,
  ) {}
}

const isIterator = (data: unknown): data is Iterator<unknown> =>
  typeof data === 'object' && data !== null && 'next' in data && Symbol.iterator in data

/**
 * Reads the first piece of a long answer and gives back how the whole is sent: as fast as the client takes it, each piece
 * in a turn of its own. When he leaves, the rest stays unread. Any other answer is given back as it is.
 */
export function begin(data: unknown) {
  const { about, rows } = data instanceof Listing ? data : { about: {}, rows: data }
  if (!isIterator(rows)) return data
  let comma = ''
  let isOver = false
  const read = () => {
    let text = ''
    while (!isOver && text.length < piece) {
      const { done = false, value } = rows.next()
      isOver = done
      if (!done) text += comma + JSON.stringify(value)
      comma = ','
    }
    return text
  }
  const head = JSON.stringify({ code: 0, msg: '', ...about }).slice(0, -1)
  const first = `${head},"data":[${read()}`
  async function* all(inTurn: Turn) {
    yield first
    while (!isOver) yield await inTurn(read)
    yield ']}'
  }
  return (inTurn: Turn) => (isOver ? `${first}]}` : Readable.from(all(inTurn), { objectMode: false }))
}
