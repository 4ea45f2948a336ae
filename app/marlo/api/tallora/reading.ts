/*
 * Keeps books, reading progress and notes, all under the reading plugin's path. The book routes
 * call a book's key id, while progress and notes call it bookId; the id given to deleteNote is the
 * note's own. Progress is a POST to a route of its own with three named fields, not an update of
 * the book's fields.
 */
import { del, fields, get, post, productApi, put } from '../table'

export const ReadingApi = productApi({
  getBookList: get('/tallora/plugin/reading/books', { query: fields, loading: '加载中...' }),
  getBookDetail: get('/tallora/plugin/reading/book?id=<id>'),
  createBook: post('/tallora/plugin/reading/book/create', { body: fields, toast: '添加成功' }),
  updateBook: put('/tallora/plugin/reading/book/update', { body: fields, toast: '更新成功' }),
  deleteBook: del('/tallora/plugin/reading/book/delete?id=<id>', { toast: '删除成功' }),
  updateProgress: post('/tallora/plugin/reading/progress', {
    body: ['bookId', 'currentPage', 'totalPages'],
    toast: '进度已更新',
  }),
  addNote: post('/tallora/plugin/reading/note', { body: ['bookId', 'content', 'page'], toast: '笔记已添加' }),
  getBookNotes: get('/tallora/plugin/reading/notes?bookId=<bookId>'),
  deleteNote: del('/tallora/plugin/reading/note/delete?id=<id>', { toast: '笔记已删除' }),
  getReadingStats: get('/tallora/plugin/reading/stats'),
})

export default ReadingApi
