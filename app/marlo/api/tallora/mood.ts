// No page uses these calls yet.
import { del, fields, get, post, productApi, put } from '../table'

/**
 * Create and update take whole fields, while the delete and the reads of one entry by id carry
 * that id in the path. getRecentMoodEntries puts its default before the caller's values: {} asks
 * for 10 entries, { limit: 3 } for 3.
 */
export const MoodApi = productApi({
  createMoodEntry: post('/tallora/mood/create', { body: fields, toast: '记录成功' }),
  updateMoodEntry: put('/tallora/mood/update', { body: fields, toast: '更新成功' }),
  deleteMoodEntry: del('/tallora/mood/delete?id=<id>', { toast: '删除成功' }),
  getMoodEntry: get('/tallora/mood/get?id=<id>'),
  getMoodEntryList: get('/tallora/mood/list', { query: fields, loading: '加载中...' }),
  getMoodEntryByDate: get('/tallora/mood/by-date', { query: ['entryDate'] }),
  getTodayMoodEntries: get('/tallora/mood/today'),
  getRecentMoodEntries: get('/tallora/mood/recent', { query: ['limit?'], sends: given => ({ limit: 10, ...given }) }),
  getMoodEntryDetail: get('/tallora/mood/detail?id=<id>'),
})

export default MoodApi
