/*
 * Answers an Apple login with the shared `unsupported` handler.
 */
import { routes } from '../routes'
import { unsupported } from './auth'

export default routes('/third', { 'POST /apple/login': unsupported })
