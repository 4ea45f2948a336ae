/*
 * Uploads files and offers the calls around them. Uploading goes past the request client, so it
 * shows its own indicator and messages.
 */
import type { Envelope } from '#core/value'
import { sendFile } from '@/marlo/request/direct'
import { loading, toast } from '@/phone/feedback'
import { fields, get, post } from '../table'

const path = '/infra/file/upload'

/** Answers the stored file's address as `data`, or `false`; never rejects. */
async function uploadFile(file: string, directory = ''): Promise<Envelope<string> | false> {
  loading.show('上传中')
  try {
    const reply = await sendFile<string>(path, file, { directory })
    // An `error` of 1 is a refusal: its message is shown and the caller gets `false`, as after a
    // thrown error.
    if (reply.error !== 1) return reply
    toast(reply.msg)
  } catch (error) {
    console.error('上传失败：', error)
  } finally {
    // Runs before the early return too, so the indicator never stays behind.
    loading.hide()
  }
  return false
}

export const FileApi = {
  uploadFile: Object.assign(uploadFile, { endpoint: { http: 'POST' as const, path } }),
  getFilePresignedUrl: get('/infra/file/presigned-url', { query: ['name', 'directory'] }),
  createFile: post('/infra/file/create', { body: fields }),
}

export default FileApi
