// Speech recognition, where the browser has it.

interface Recognition {
  lang: string
  onresult: (event: { results: ArrayLike<ArrayLike<{ transcript: string }>> }) => void
  onerror: (event: { error: string }) => void
  onend: () => void
  start(): void
  stop(): void
  abort(): void
}
type Browser = { [Name in 'SpeechRecognition' | 'webkitSpeechRecognition']?: new () => Recognition }

const recogniser = () => {
  const browser = globalThis as Browser
  return browser.SpeechRecognition ?? browser.webkitSpeechRecognition
}
export const canHearSpeech = () => recogniser() !== undefined

/** Nothing was said, or the user thought better of it. */
const silence = ['no-speech', 'aborted']

/**
 * Listens to one utterance. `heard` is its text, '' when nothing was said, and rejects when it could not be made out.
 * `stop` ends the listening, and what was said until then counts; `drop` forgets it.
 */
export function hearSpeech(language: string) {
  const Recogniser = recogniser()
  if (!Recogniser) throw new Error('No speech recognition here')
  const recognition = new Recogniser()
  recognition.lang = language
  const heard = new Promise<string>((resolve, reject) => {
    let text = ''
    recognition.onresult = ({ results }) => {
      text = Array.from(results, result => result[0]?.transcript ?? '').join('')
    }
    recognition.onerror = ({ error }) => silence.includes(error) || reject(new Error(error))
    recognition.onend = () => resolve(text.trim())
  })
  recognition.start()
  return { heard, stop: () => recognition.stop(), drop: () => recognition.abort() }
}
