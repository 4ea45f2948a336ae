/*
 * Declares the requests for focus sessions and the steps of their life. A session is either
 * created and later started by `startFocusSession`, or both at once by `startNewFocusSession`,
 * which posts to the create route with `start=true`. Pausing, resuming, completing and cancelling
 * are PUTs that carry just the session's id in the address. The lists by status, task, mode and
 * date range have their values filled into the address as well, while the plain list and the page
 * take free query fields.
 */
import { del, fields, get, post, productApi, put } from '../table'

export const FocusSessionApi = productApi({
  getFocusSessionList: get('/tallora/focus-session/list', { query: fields, loading: '加载中...' }),
  getFocusSessionDetail: get('/tallora/focus-session/detail?id=<id>'),
  createFocusSession: post('/tallora/focus-session/create', { body: fields, toast: '创建成功' }),
  startNewFocusSession: post('/tallora/focus-session/create?start=true', { body: fields, toast: '专注开始' }),
  updateFocusSession: put('/tallora/focus-session/update', { body: fields, toast: '更新成功' }),
  deleteFocusSession: del('/tallora/focus-session/delete?id=<id>', { toast: '删除成功' }),
  getFocusSessionPage: get('/tallora/focus-session/page', { query: fields, loading: true }),
  startFocusSession: put('/tallora/focus-session/start?id=<id>', { toast: '专注开始' }),
  pauseFocusSession: put('/tallora/focus-session/pause?id=<id>', { toast: '已暂停' }),
  resumeFocusSession: put('/tallora/focus-session/resume?id=<id>', { toast: '继续专注' }),
  completeFocusSession: put('/tallora/focus-session/complete?id=<id>', { toast: '专注完成' }),
  cancelFocusSession: put('/tallora/focus-session/cancel?id=<id>', { toast: '已取消' }),
  getFocusSessionListByStatus: get('/tallora/focus-session/list-by-status?status=<status>', { loading: true }),
  getFocusSessionListByTask: get('/tallora/focus-session/list-by-task?taskId=<taskId>', { loading: true }),
  getFocusSessionListByMode: get('/tallora/focus-session/list-by-mode?mode=<mode>', { loading: true }),
  getFocusSessionListByDateRange: get(
    '/tallora/focus-session/list-by-date-range?startTime=<startTime>&endTime=<endTime>',
    { loading: true },
  ),
  getActiveFocusSession: get('/tallora/focus-session/active', { loading: true }),
  getTodayFocusSessions: get('/tallora/focus-session/today', { loading: true }),
  getCompletedFocusSessions: get('/tallora/focus-session/completed', { loading: true }),
})

export default FocusSessionApi
