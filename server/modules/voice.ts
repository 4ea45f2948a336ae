import { refuse } from '../refusal'
import { routes } from '../routes'

export default routes('/tallora/voice', {
  'POST /speech-to-text': { run: () => refuse('语音识别还没有开通') },
})
