// Files over the network. Both ways always end: with the server's answer, or with an error when there is none in time.
import { endingOf } from './files'

const patience = 60_000

interface Upload {
  url: string
  /** A local path, as pictures, the recorder or a canvas give it. */
  file: string
  name: string
  fields?: Record<string, string>
  headers?: Record<string, string>
  timeout?: number
}

export async function upload({ url, file, name, fields = {}, headers = {}, timeout = patience }: Upload) {
  const signal = AbortSignal.timeout(timeout)
  const content = await (await fetch(file, { signal })).blob()
  const body = new FormData()
  for (const [key, value] of Object.entries(fields)) body.append(key, value)
  body.append(name, content, `file.${endingOf(content.type)}`)
  const reply = await fetch(url, { method: 'POST', headers, body, signal })
  return { status: reply.status, body: await reply.text() }
}

interface Download {
  url: string
  headers?: Record<string, string>
  timeout?: number
}

export async function download({ url, headers = {}, timeout = patience }: Download) {
  const reply = await fetch(url, { headers, signal: AbortSignal.timeout(timeout) })
  return { status: reply.status, path: URL.createObjectURL(await reply.blob()) }
}
