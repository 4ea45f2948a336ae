// What the start page's first script asked for, before any other script came: it is there when the app needs it.
import type { database } from './database'

type Table = ReturnType<typeof database>
interface Early {
  table: Table
  answers: Map<string, ReturnType<Table['read']>>
  /** Of the server, where the device held nothing; in the name of the session whose token it is. */
  reply: { token: string; url: string; coming: Promise<Response | undefined> } | undefined
}
declare global {
  var early: Early | undefined
}

/** Takes a call to the server, unless its answer is on the way already. */
export async function fetchOnce(url: string, init: RequestInit) {
  const { reply } = globalThis.early ?? {}
  const isSame = reply?.url === url && new Headers(init.headers).get('authorization') === `Bearer ${reply.token}`
  if (globalThis.early) globalThis.early.reply = undefined
  const answer = isSame && (await reply.coming)
  if (!answer) return fetch(url, init)
  const headers = new Headers(answer.headers)
  headers.delete('server-time') // it is older than the caller thinks
  return new Response(answer.body, { status: answer.status, headers })
}
