import { refuse } from '../refusal'
import { routes } from '../routes'

/** Recordings can be made out only by an outside service, and none is set up. */
const run = () => refuse('服务器还不能识别语音，请改用键盘输入')

export default routes('/tallora/voice', { 'POST /speech-to-text': { run }, 'POST /command': { run } })
