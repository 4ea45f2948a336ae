/*
 * Reads and writes memos. Some methods share a route and differ in the fields they name: togglePin
 * sends just id and isPinned to the update route, and searchMemo and getMemoListByCategory ask the
 * list route with one filter each. A change to either route therefore touches several methods.
 */
import { del, fields, get, post, productApi, put } from '../table'

export const MemoApi = productApi({
  getMemoList: get('/tallora/memo/list', { query: fields, loading: '加载中...' }),
  getMemoDetail: get('/tallora/memo/detail?id=<id>'),
  createMemo: post('/tallora/memo/create', { body: fields, toast: '创建成功' }),
  updateMemo: put('/tallora/memo/update', { body: fields, toast: '更新成功' }),
  deleteMemo: del('/tallora/memo/delete?id=<id>', { toast: '删除成功' }),
  togglePin: put('/tallora/memo/update', { body: ['id', 'isPinned'], toast: '更新成功' }),
  searchMemo: get('/tallora/memo/list', { query: ['title'] }),
  getMemoListByCategory: get('/tallora/memo/list', { query: ['category'], loading: '加载中...' }),
})

export default MemoApi
