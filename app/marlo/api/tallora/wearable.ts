// No page uses these calls yet.
import { fields, get, post, productApi } from '../table'

/**
 * Three groups of routes, one for each wearable source. The second and third follow one pattern:
 * fetch the config and the authorization address, post the fields of the callback, then sync and
 * read a summary or sleep data by date and stats by a start and end date. A change to one of these
 * two usually has a twin in the other. The first group has no authorization calls: it takes an
 * uploaded health export or a sync, and serves the watch its tasks, habits and cache. Completing a
 * habit puts habitId in the path and the remaining fields in the body.
 */
export const WearableApi = productApi({
  getAppleWatchConfig: get('/tallora/integration/wearable/apple-watch/config'),
  uploadHealthKit: post('/tallora/integration/wearable/apple-watch/upload-healthkit', {
    body: fields,
    loading: '解析中...',
    toast: true,
  }),
  syncAppleWatch: post('/tallora/integration/wearable/apple-watch/sync', {
    body: fields,
    loading: '同步中...',
    toast: '同步成功',
  }),
  getAppleWatchActivityRings: get('/tallora/integration/wearable/apple-watch/activity-rings', { query: ['date'] }),
  getAppleWatchTaskSummary: get('/tallora/integration/wearable/apple-watch/task-summary'),
  getAppleWatchHabits: get('/tallora/integration/wearable/apple-watch/habits'),
  completeAppleWatchHabit: post('/tallora/integration/wearable/apple-watch/habits/<habitId>/complete', {
    body: fields,
    toast: '打卡成功',
  }),
  logAppleWatchMood: post('/tallora/integration/wearable/apple-watch/log-mood', { body: fields, toast: '记录成功' }),
  getAppleWatchComplications: get('/tallora/integration/wearable/apple-watch/complications'),
  getAppleWatchOfflineCache: get('/tallora/integration/wearable/apple-watch/offline-cache'),

  getHuaweiHealthConfig: get('/tallora/integration/wearable/huawei-health/config'),
  getHuaweiHealthAuthUrl: get('/tallora/integration/wearable/huawei-health/authorization-url'),
  handleHuaweiHealthCallback: post('/tallora/integration/wearable/huawei-health/authorization-callback', {
    body: fields,
    loading: '授权中...',
    toast: '授权成功',
  }),
  syncHuaweiHealth: post('/tallora/integration/wearable/huawei-health/sync', {
    body: fields,
    loading: '同步中...',
    toast: '同步成功',
  }),
  getHuaweiHealthSummary: get('/tallora/integration/wearable/huawei-health/summary', { query: ['date'] }),
  getHuaweiHealthStats: get('/tallora/integration/wearable/huawei-health/stats', { query: ['startDate', 'endDate'] }),
  getHuaweiHealthSleepData: get('/tallora/integration/wearable/huawei-health/sleep-data', { query: ['date'] }),
  refreshHuaweiHealthToken: post('/tallora/integration/wearable/huawei-health/refresh-token', { loading: '刷新中...' }),
  validateHuaweiHealthConfig: get('/tallora/integration/wearable/huawei-health/validate-config'),

  getXiaomiZeppConfig: get('/tallora/integration/wearable/xiaomi-zepp/config'),
  getXiaomiZeppAuthUrl: get('/tallora/integration/wearable/xiaomi-zepp/authorization-url'),
  handleXiaomiZeppCallback: post('/tallora/integration/wearable/xiaomi-zepp/authorization-callback', {
    body: fields,
    loading: '授权中...',
    toast: '授权成功',
  }),
  syncXiaomiZepp: post('/tallora/integration/wearable/xiaomi-zepp/sync', {
    body: fields,
    loading: '同步中...',
    toast: '同步成功',
  }),
  getXiaomiZeppSummary: get('/tallora/integration/wearable/xiaomi-zepp/summary', { query: ['date'] }),
  getXiaomiZeppStats: get('/tallora/integration/wearable/xiaomi-zepp/stats', { query: ['startDate', 'endDate'] }),
  getXiaomiZeppSleepData: get('/tallora/integration/wearable/xiaomi-zepp/sleep-data', { query: ['date'] }),
  refreshXiaomiZeppToken: post('/tallora/integration/wearable/xiaomi-zepp/refresh-token', { loading: '刷新中...' }),
  validateXiaomiZeppConfig: get('/tallora/integration/wearable/xiaomi-zepp/validate-config'),
})

export default WearableApi
