// A phone's line takes as long for two hundred small calls as for one: they go out in one parcel.
import type { Parcelled } from '#core/change'
import { fieldsOf, listOf } from '#core/value'
import { env } from '@/marlo/config'

export interface Call extends Pick<Parcelled, 'makes' | 'after'> {
  url: string
  init: RequestInit
  resolve(reply: Response): void
  reject(error: unknown): void
  /** The server didn't do it, since one in the same parcel wasn't taken that it builds on (`after`). */
  leftUndone?(): void
}
/** So many go in one parcel, and so many characters: the server takes no more. */
export const most = 200
const longest = 1_000_000

let gathered: Call[] = []
/** In place of `fetch`: calls that are made side by side. When the one call gets no answer, none of them has got one. */
export const together = (url: string, init: RequestInit) =>
  new Promise<Response>((resolve, reject) => {
    if (!gathered.length) setTimeout(sendGathered, 10)
    gathered.push({ url, init, resolve, reject })
  })
async function sendGathered() {
  const calls = gathered
  gathered = []
  while (calls.length) await sendParcel(calls.splice(0, fitting(calls)))
}

/** How many of these calls fit into one parcel: one at least. */
export function fitting(calls: readonly Call[]) {
  let length = 0
  const tooMany = calls.findIndex(({ init }, i) => {
    length += String(init.body ?? '').length
    return i === most || (i > 0 && length > longest)
  })
  return tooMany < 0 ? calls.length : tooMany
}

/** Resolves when all of them are answered, or none will be. */
export async function sendParcel(calls: readonly Call[]) {
  const [first, second] = calls as [Call, ...Call[]]
  if (!second) return fetch(first.url, first.init).then(first.resolve, first.reject)
  const base = env.baseUrl + env.apiPath
  // what belongs to a single one of them stays with it
  const { 'change-id': _id, 'made-at': _time, ...headers } = first.init.headers as Record<string, string>
  const body = calls.map(
    ({ url, init, makes, after }): Parcelled => ({
      method: String(init.method),
      url: url.slice(base.length),
      headers: init.headers as Record<string, string>,
      ...(init.body && { body: String(init.body) }),
      makes,
      after,
    }),
  )
  try {
    const reply = await fetch(`${base}/tallora/sync/together`, {
      method: 'POST',
      headers: { ...headers, 'content-type': 'application/json' },
      signal: AbortSignal.timeout(30_000),
      body: JSON.stringify(body),
    })
    const { code, msg, data } = fieldsOf(await reply.json())
    // the session has ended: each call hears that, and goes out again under a renewed one
    const answers = code === 401 ? calls.map(() => ({ code, msg, data: null })) : listOf(data)
    if (!answers.length) throw new TypeError('The parcel was refused')
    calls.forEach((call, i) => {
      if (answers[i] === null) call.leftUndone?.()
      call.resolve(new Response(JSON.stringify(answers[i] ?? null)))
    })
  } catch (error) {
    for (const call of calls) call.reject(error)
  }
}
