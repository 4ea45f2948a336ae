/*
 * Starts loading the platform without making the next service wait.
 */
import { platform } from '@/marlo/platform'

export default () => void platform.load()
