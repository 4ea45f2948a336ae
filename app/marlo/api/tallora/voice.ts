import type { Envelope } from '#core/value'
import { sendFile } from '@/marlo/request/direct'
import { loading, toast } from '@/phone/feedback'
import { productApi } from '../table'

/** Uploads a recording and answers what the server made of it. Rejects when it did not get there or was refused. */
function listening(path: string, busy: string, refused: string) {
  async function listen(file: string, language: string, format?: string): Promise<Envelope> {
    loading.show(busy)
    try {
      const reply = await sendFile(path, file, { language, ...(format && { format }) }).catch(error => {
        toast('网络请求失败')
        throw error
      })
      if (reply.error !== 1) return reply
      toast(reply.msg || refused)
      throw reply
    } finally {
      loading.hide()
    }
  }
  return Object.assign(listen, { endpoint: { http: 'POST' as const, path } })
}

export const VoiceApi = productApi({
  speechToText: listening('/tallora/voice/speech-to-text', '识别中...', '识别失败'),
  executeVoiceCommand: listening('/tallora/voice/command', '执行中...', '执行失败'),
})

export default VoiceApi
