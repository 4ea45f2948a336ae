/*
 * Reads, writes and marks notifications, and holds the calls for push. Marking one and marking a
 * batch go through the same markAsRead, so its route and message are set in one place. The lists
 * by type and by status use the general list route with a single filter.
 */
import type { Id } from '#core/value'
import type { CallOptions } from '@/marlo/request'
import { del, fields, get, of, post, productApi, put } from '../table'

/**
 * Kept outside the table so that batchMarkAsRead can call it directly while the table lists it as
 * well.
 */
const markAsRead = put('/tallora/notification/mark-read?id=<id>', { toast: '已标记为已读' })

/**
 * batchMarkAsRead starts its writes together: an empty list resolves to [], and an id given twice
 * is sent twice. If one write fails the whole promise rejects, though the others have already been
 * started and may still succeed.
 */
export const NotificationApi = productApi({
  getNotificationList: get('/tallora/notification/list', { query: fields, loading: '加载中...' }),
  getNotificationDetail: get('/tallora/notification/get?id=<id>'),
  getUnreadNotifications: get('/tallora/notification/unread', { loading: '加载中...' }),
  createNotification: post('/tallora/notification/create', { body: fields, toast: '创建成功' }),
  updateNotification: put('/tallora/notification/update', { body: fields, toast: '更新成功' }),
  deleteNotification: del('/tallora/notification/delete?id=<id>', { toast: '删除成功' }),
  markAsRead,
  markAllAsRead: put('/tallora/notification/mark-all-read', { toast: '全部已标记为已读' }),
  /** One reply an id, in their order. Each is a write of its own, so they can't share a change id. */
  batchMarkAsRead: (ids: readonly Id[], options?: Omit<CallOptions, 'changeId'>) =>
    Promise.all(ids.map(id => markAsRead(id, options))),
  getPushKey: get('/tallora/notification/push-key', { reply: of<string> }),
  listen: put('/tallora/notification/listen', { body: fields }),
  testPush: post('/tallora/notification/push-test', { body: ['title', 'text'], reply: of<string>, outcome: false }),
  getNotificationsByType: get('/tallora/notification/list', { query: ['type'], loading: '加载中...' }),
  getNotificationsByStatus: get('/tallora/notification/list', { query: ['status'], loading: '加载中...' }),
})

export default NotificationApi
