// What may be long gives way in between: answers that are read while they are sent, answers that follow from many records,
// work on many records. Each is an iterator, such as records' `each`.
import { Readable } from 'node:stream'
import { moment, Turns } from './turns'

const piece = 256 * 1024

type InTurn = <T>(work: () => T) => Promise<T>

/** A list with what stands beside `data` in its answer. */
export class Listing {
  constructor(
    readonly about: object,
    readonly rows: Iterator<unknown>,
  ) {}
}

class Summary {
  constructor(readonly start: () => { reading: Iterator<unknown>; tell: () => unknown }) {}
}
/** An answer that follows from many records: `keep` takes of each what counts, `tell` gets all of that. */
export function summary<Row, Kept>(
  rows: () => Iterable<Row>,
  keep: (row: Row) => Kept,
  tell: (all: Kept[]) => unknown,
) {
  return new Summary(() => {
    const all: Kept[] = []
    function* reading() {
      for (const row of rows()) yield all.push(keep(row))
    }
    return { reading: reading(), tell: () => tell(all) }
  })
}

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
export function begin(data: unknown): string | ((inTurn: InTurn, who: unknown) => Promise<string | Readable>) {
  if (data instanceof Summary) return beginSummary(data)
  const { about, rows } = data instanceof Listing ? data : { about: {}, rows: data }
  if (!isIterator(rows)) return JSON.stringify({ code: 0, msg: '', data: data ?? null })
  let comma = ''
  let isOver = false
  const read = () => {
    let text = ''
    isOver = goOn(rows, value => {
      text += comma + JSON.stringify(value)
      comma = ','
      return text.length > piece
    })
    return text
  }
  const head = JSON.stringify({ code: 0, msg: '', ...about }).slice(0, -1)
  const first = `${head},"data":[${read()}`
  async function* all(inTurn: InTurn) {
    yield first
    while (!isOver) yield await inTurn(read)
    yield ']}'
  }
  return isOver ? `${first}]}` : async inTurn => Readable.from(all(inTurn), { objectMode: false })
}

/** Long ones hold their records until they are told: one at a time, and who waits holds none. */
const summaries = new Turns()

function beginSummary({ start }: Summary): ReturnType<typeof begin> {
  const { reading, tell } = start()
  if (goOn(reading)) return begin(tell())
  return async (inTurn, who) => {
    const told = await summaries.take(who, async () => {
      const { reading, tell } = start()
      while (!(await inTurn(() => goOn(reading))));
      return inTurn(() => begin(tell()))
    })
    return typeof told === 'string' ? told : told(inTurn, who)
  }
}
