/*
 * Takes up focus again without making the next service wait.
 */
import { resumeFocus } from '@/marlo/service/focus-timer'

export default () => void resumeFocus()
