/*
 * Lists, reads and changes the entries of the timetable. getScheduleList passes on whatever filter
 * fields it is given, while getWeekSchedule declares no query, so the caller doesn't name a week
 * there.
 */
import { del, fields, get, post, productApi, put } from '../table'

/** The courses of the timetable. */
export const ScheduleApi = productApi({
  getScheduleList: get('/tallora/schedule/list', { query: fields, loading: '加载中...' }),
  getWeekSchedule: get('/tallora/schedule/week', { loading: '加载中...' }),
  getScheduleDetail: get('/tallora/schedule/detail?id=<id>'),
  createSchedule: post('/tallora/schedule/create', { body: fields, toast: '创建成功' }),
  updateSchedule: put('/tallora/schedule/update', { body: fields, toast: '更新成功' }),
  deleteSchedule: del('/tallora/schedule/delete?id=<id>', { toast: '删除成功' }),
})

export default ScheduleApi
