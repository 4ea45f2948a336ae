// No page uses these calls yet.
import { fields, get, post, productApi } from '../table'

/** The link to an outside calendar, named by its platform code. */
export const CalendarApi = productApi({
  getAuthorizationUrl: get('/tallora/integration/calendar/authorization-url', { query: ['platform'] }),
  handleAuthorizationCallback: post('/tallora/integration/calendar/authorization-callback', {
    body: fields,
    toast: '授权成功',
  }),
  fetchEvents: post('/tallora/integration/calendar/fetch-events', { body: fields, loading: '正在获取事件...' }),
  syncEvents: post('/tallora/integration/calendar/sync', { body: fields, loading: '正在同步...', timeout: 60_000 }),
  refreshAccessToken: post('/tallora/integration/calendar/refresh-token', { query: ['platform'] }),
  validateConfig: get('/tallora/integration/calendar/validate-config', { query: ['platform'] }),
})

export default CalendarApi
