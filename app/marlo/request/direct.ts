// Files travel past the request client: no sign-in check, no offline queue, no loading indicator and no toast of its own.
import type { Envelope, Fields } from '#core/value'
import { isRecord } from '#core/value'
import { env } from '@/marlo/config'
import { download, upload } from '@/phone/transfer'
import { app } from './app'
import { addQuery } from './query'

/** What the server answers to a file; with `error` 1 it did not take it. */
interface FileReply<T = unknown> extends Envelope<T> {
  error?: unknown
}

const addressOf = (path: string) => env.baseUrl + env.apiPath + path

async function headers() {
  const token = await app.freshToken()
  return {
    Accept: '*/*',
    'tenant-id': env.tenantId,
    Authorization: token.startsWith('Bearer ') ? token : `Bearer ${token}`,
  }
}

/** Sends a local file. Rejects when no readable answer comes back; a refusal is an answer. */
export async function sendFile<T = unknown>(path: string, file: string, fields: Record<string, string> = {}) {
  const { body } = await upload({ url: addressOf(path), file, name: 'file', fields, headers: await headers() })
  const reply: unknown = JSON.parse(body)
  if (!isRecord(reply)) throw new Error(`no envelope from ${path}`)
  return { code: -1, msg: '', data: undefined, ...reply } as FileReply<T>
}

/** Fetches a file into a temporary local path. Rejects with the result when the server refuses. */
export async function fetchFile(path: string, query?: Fields) {
  const result = await download({ url: addressOf(addQuery(path, query)), headers: await headers() })
  if (result.status !== 200) throw result
  return result
}
