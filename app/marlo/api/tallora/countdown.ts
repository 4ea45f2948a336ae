/*
 * Offers countdowns partly from the server and partly from the device. The list, the detail and
 * the changes are requests, while `calculateDays` sends nothing and wraps its result in the same
 * code, msg and data shape, so callers can read both alike.
 */
import { del, fields, get, post, productApi, put } from '../table'

export const CountdownApi = productApi({
  getCountdownList: get('/tallora/countdown/list', { query: fields, loading: '加载中...' }),
  getCountdownDetail: get('/tallora/countdown/detail?id=<id>'),
  createCountdown: post('/tallora/countdown/create', { body: fields, toast: '创建成功' }),
  updateCountdown: put('/tallora/countdown/update', { body: fields, toast: '更新成功' }),
  deleteCountdown: del('/tallora/countdown/delete?id=<id>', { toast: '删除成功' }),
  getUpcomingCountdowns: get('/tallora/countdown/upcoming', {
    query: ['days?'],
    // Without an argument the next 30 days are asked for; a given number replaces the 30 because
    // it is spread last.
    sends: given => ({ days: 30, ...given }),
    loading: true,
  }),
  /** Counted on the device: whole days from now, rounded up. */
  async calculateDays(date: string | number | Date, now = Date.now()) {
    // A day has 86,400,000 milliseconds. A date 36 hours ahead is 1.5 days and gives 2, one 36
    // hours past is -1.5 and gives -1. A bare day such as '2026-03-01' is read as midnight UTC,
    // not as local midnight.
    return { code: 0, msg: '', data: Math.ceil((new Date(date).getTime() - now) / 86_400_000) }
  },
})

export default CountdownApi
