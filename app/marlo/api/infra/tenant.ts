// No page uses these calls yet.
import { get } from '../table'

export const getTenantByWebsite = get('/system/tenant/get-by-website', {
  query: ['website'],
  loading: false,
  silent: true,
  token: false,
})
