/*
 * Sends recordings to the server and keeps what was heard in memory, the newest first and at most
 * fifty. Plain transcription and voice commands take the same path: upload, check the reply, add
 * to the history, remember it as the last one. They differ in the call, in the field that holds
 * the text and in what the caller gets back. Commands also depend on a switch that is checked
 * before anything is uploaded.
 */
import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { type Fields, fieldsOf, isOk, lookUp, textOf } from '#core/value'
import { VoiceApi } from '@/marlo/api/tallora/voice'
import { newId } from '@/marlo/helper/ids'

/**
 * The keys are the codes that setLanguage accepts, the values the labels for pages.
 */
const languages = { 'zh-CN': '普通话', 'yue-HK': '粤语', 'en-US': 'English' } as const

interface Transcription {
  text: string
  language: string
  timestamp: number
  confidence: unknown
  audioDuration: unknown
}
type TranscriptionEntry = Transcription & { id: string }
interface Upload {
  language?: string
  format?: string
}

/** How the app listens, and what it heard. The device keeps none of it. */
export const useVoiceStore = defineStore('voice', () => {
  const language = ref<string>('zh-CN')
  const commandRecognitionEnabled = ref(true)
  const transcriptionHistory = shallowRef<readonly TranscriptionEntry[]>([])
  const lastTranscription = shallowRef<Transcription | null>(null)
  const isRecording = ref(false)
  // A count and not a flag, since uploads may overlap: when one of two ends, 1 is left and
  // isTranscribing stays true.
  const uploads = ref(0)

  function setLanguage(code: string) {
    // An unlisted code leaves the former language in place.
    if (lookUp(languages, code)) language.value = code
  }
  function setCommandRecognitionEnabled(value: unknown) {
    commandRecognitionEnabled.value = Boolean(value)
  }
  function setRecordingState(value: unknown) {
    isRecording.value = Boolean(value)
  }

  function addTranscriptionToHistory(entry: Partial<Transcription>) {
    const { text = '', language = 'zh-CN', timestamp = Date.now(), confidence, audioDuration } = entry
    // By || a 0 becomes null as well, so neither number is ever kept as zero.
    const known = { text, language, timestamp, confidence: confidence || null, audioDuration: audioDuration || null }
    // The ref is shallow: pages notice a new array, not a push into the old one.
    transcriptionHistory.value = [{ ...known, id: newId('') }, ...transcriptionHistory.value].slice(0, 50)
    return known
  }
  const keepOnly = (isKept: (entry: TranscriptionEntry) => boolean) =>
    (transcriptionHistory.value = transcriptionHistory.value.filter(isKept))

  /** What the server made of a recording, and what was said in it. */
  async function hear(call: typeof VoiceApi.speechToText, filePath: string, textField: string, options: Upload) {
    // Fixed before the upload, so the entry carries the language that was sent even if the user
    // switches meanwhile.
    const { language: spoken = language.value, format = 'mp3' } = options
    uploads.value++
    try {
      const reply = await call(filePath, spoken, format)
      // A refusal returns before the history or the last transcription is touched.
      if (!isOk(reply) || !reply.data) return null
      const data = fieldsOf(reply.data)
      const { confidence, duration } = data
      const heard = { text: textOf(data[textField]), language: spoken, confidence, audioDuration: duration }
      lastTranscription.value = addTranscriptionToHistory(heard)
      return { data, heard: lastTranscription.value }
    } finally {
      // Runs after a rejected call too; the rejection itself still reaches the caller.
      uploads.value--
    }
  }
  const speechToText = async (filePath: string, options: Upload = {}) =>
    (await hear(VoiceApi.speechToText, filePath, 'text', options))?.heard ?? null
  async function executeVoiceCommand(filePath: string, options: Upload = {}): Promise<Fields | null> {
    if (!commandRecognitionEnabled.value) return null
    // A command's caller needs the server's whole data, not just the text that was heard.
    return (await hear(VoiceApi.executeVoiceCommand, filePath, 'transcription', options))?.data ?? null
  }

  return {
    language,
    commandRecognitionEnabled,
    transcriptionHistory,
    lastTranscription,
    isRecording,
    isTranscribing: computed(() => uploads.value > 0),
    supportedLanguages: languages,
    currentLanguageLabel: computed(() => lookUp(languages, language.value) ?? language.value),
    recentTranscriptions: computed(() => transcriptionHistory.value.slice(0, 10)),
    lastTranscriptionText: computed(() => lastTranscription.value?.text ?? ''),
    canUseVoiceCommands: computed(() => commandRecognitionEnabled.value),
    setLanguage,
    toggleCommandRecognition: () => setCommandRecognitionEnabled(!commandRecognitionEnabled.value),
    setCommandRecognitionEnabled,
    setRecordingState,
    speechToText,
    executeVoiceCommand,
    addTranscriptionToHistory,
    clearTranscriptionHistory: () => keepOnly(() => false),
    // An entry of exactly that time stays: with 1000, 999 goes and 1000 is kept.
    clearHistoryBefore: (time: number) => keepOnly(({ timestamp }) => timestamp >= time),
    deleteTranscription: (id: string) => keepOnly(entry => entry.id !== id),
    /** All but how the user wants to be listened to. */
    reset() {
      // The count of uploads is left alone, because those still running will each take one off.
      transcriptionHistory.value = []
      lastTranscription.value = null
      isRecording.value = false
    },
  }
})

export default useVoiceStore
