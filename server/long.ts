// What may be long gives way in between: answers that are read while they are sent, work on many records. Each is an
// iterator, such as records' `each`. Answers that follow from many records are made elsewhere.
import { Readable } from 'node:stream'
import { moment } from './turns'

const piece = 256 * 1024

type InTurn = <T>(work: () => T) => Promise<T>

/** A list with what stands beside `data` in its answer. A page of one tells how many there are in all. */
export class Listing {
  constructor(
    readonly about: object,
    readonly rows: Iterator<unknown>,
    readonly total?: number,
  ) {}
}

/** An answer that is still to be made. */
export class Summary {
  constructor(readonly make: () => unknown) {}
}
/**
 * An answer that follows from many records: `keep` takes of each what counts, `sumUp` gets all of that. It is made where
 * nobody else waits for it (`survey`), and knows of its call who asks, the query and the body.
 */
export const summary = <Row, Kept>(
  rows: () => Iterable<Row>,
  keep: (row: Row) => Kept,
  sumUp: (all: Kept[]) => unknown,
) => new Summary(() => sumUp(Array.from(rows(), row => keep(row))))

const isIterator = (data: unknown): data is Iterator<unknown> =>
  typeof data === 'object' && data !== null && 'next' in data && Symbol.iterator in data

/** Goes on with something long for a moment, or until `take` has enough; answers whether it is over. */
export function goOn<T>(long: Iterator<T>, take: (value: T) => unknown = () => false) {
  const end = performance.now() + moment
  for (;;) {
    const { done, value } = long.next()
    if (done) return true
    if (take(value) || performance.now() > end) return false
  }
}

/**
 * The text of an answer or, when it is long, how the rest is read, each piece in a turn of its own. A list is sent as fast
 * as the client takes it; when he leaves, the rest stays unread.
 */
export function begin(data: unknown): string | ((inTurn: InTurn) => Readable) {
  const { about, rows, total } = data instanceof Listing ? data : { about: {}, rows: data, total: undefined }
  if (!isIterator(rows)) return JSON.stringify({ code: 0, msg: '', data: data ?? null })
  let comma = ''
  let isOver = false
  const read = () => {
    let text = ''
    isOver = goOn(rows, value => {
      text += comma + JSON.stringify(value)
      comma = total === undefined ? ',\n' : ',' // the app reads a long list line by line
      return text.length > piece
    })
    return text
  }
  const head = JSON.stringify({ code: 0, msg: '', ...about }).slice(0, -1)
  const [start, end] = total === undefined ? ['[', ']}'] : [`{"total":${total},"list":[`, ']}}']
  const first = `${head},"data":${start}${read()}`
  async function* all(inTurn: InTurn) {
    yield first
    while (!isOver) yield await inTurn(read)
    yield end
  }
  return isOver ? first + end : inTurn => Readable.from(all(inTurn), { objectMode: false })
}
