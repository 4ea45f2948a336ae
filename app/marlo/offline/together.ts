// A phone's line takes as long for fifty small calls as for one: calls that are made side by side go out in one.
import { fieldsOf, listOf } from '#core/value'
import { env } from '@/marlo/config'

interface Held {
  url: string
  init: RequestInit
  resolve(reply: Response): void
  reject(error: unknown): void
}
let held: Held[] = []
/** So many go in one parcel. */
const most = 50

/** In place of `fetch`. When the one call gets no answer, none of them has got one. */
export const together = (url: string, init: RequestInit) =>
  new Promise<Response>((resolve, reject) => {
    if (!held.length) setTimeout(send, 10)
    held.push({ url, init, resolve, reject })
  })

function send() {
  for (let i = 0; i < held.length; i += most) void sendParcel(held.slice(i, i + most))
  held = []
}

async function sendParcel(calls: Held[]) {
  const [first, second] = calls as [Held, ...Held[]]
  if (!second) return fetch(first.url, first.init).then(first.resolve, first.reject)
  const base = env.baseUrl + env.apiPath
  // what belongs to a single one of them stays with it
  const { 'change-id': _id, 'made-at': _time, ...headers } = first.init.headers as Record<string, string>
  const body = calls.map(({ url, init: { method, headers, body } }) => ({
    method,
    url: url.slice(base.length),
    headers,
    body,
  }))
  try {
    const reply = await fetch(`${base}/tallora/sync/together`, {
      method: 'POST',
      headers: { ...headers, 'content-type': 'application/json' },
      signal: AbortSignal.timeout(30_000),
      body: JSON.stringify(body),
    })
    const answers = listOf(fieldsOf(await reply.json()).data)
    calls.forEach((call, i) => call.resolve(Response.json(answers[i] ?? null)))
  } catch (error) {
    for (const call of calls) call.reject(error)
  }
}
