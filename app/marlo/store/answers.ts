// What stores take from the server's answers; null, where it refused or couldn't be had.
import { type Envelope, isOk, isRecord, rowsOf } from '#core/value'

type Answer<Data = unknown> = Promise<Envelope<Data> | false>

export async function dataFrom<Data>(answer: Answer<Data>) {
  const reply = await answer
  return isOk(reply) ? (reply.data ?? null) : null
}
export async function recordFrom(answer: Answer) {
  const data = await dataFrom(answer)
  return isRecord(data) ? data : null
}
export async function rowsFrom(answer: Answer) {
  const reply = await answer
  return isOk(reply) ? rowsOf(reply.data) : null
}
