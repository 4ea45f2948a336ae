// What the start page's first script asked for, before any other script came: it is there when the app needs it.
import type { database } from './database'

type Table = ReturnType<typeof database>
interface Early {
  table: Table
  answers: Map<string, ReturnType<Table['read']>>
  /** Of the server, by address; in the name of the session whose token it is. */
  token: string
  replies: Record<string, Promise<Response | undefined> | undefined>
  /** Of the tasks, if there are many: from the device or, where it has none, from the server. */
  beginning?: Promise<unknown> | undefined
}
declare global {
  var early: Early | undefined
}

/** Takes a call to the server, unless its answer is on the way already. */
export async function fetchOnce(url: string, init: RequestInit) {
  const { token, replies = {} } = globalThis.early ?? {}
  const isSame = new Headers(init.headers).get('authorization') === `Bearer ${token}`
  const coming = replies[url]
  delete replies[url]
  const answer = isSame && (await coming)
  if (!answer) return fetch(url, init)
  const headers = new Headers(answer.headers)
  headers.delete('server-time') // it is older than the caller thinks
  return new Response(answer.body, { status: answer.status, headers })
}

/** Milliseconds after which nobody waits any longer for the first rows: the line may be silent, or the device stuck. */
const patience = 3000

/** What the list of tasks begins with: once, and for the session in whose name it was found. */
export function takeBeginning(token: string) {
  const { early } = globalThis
  const found = early?.token === token ? early.beginning : undefined
  if (early) early.beginning = undefined
  return found && Promise.race([found, new Promise(done => setTimeout(done, patience))])
}
