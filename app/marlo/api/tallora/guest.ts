// No page uses these calls yet.
import { post, productApi } from '../table'

/**
 * Both calls turn `auth` off, and the login turns `token` off too. The token to validate is the
 * call's own argument.
 */
export const GuestApi = productApi({
  autoLogin: post('/tallora/guest/auto-login', {
    loading: false,
    silent: true,
    auth: false,
    token: false,
    outcome: false,
  }),
  validateGuestToken: post('/tallora/guest/validate', {
    query: ['token'],
    loading: false,
    auth: false,
    outcome: false,
  }),
})

export default GuestApi
