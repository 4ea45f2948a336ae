/*
 * Reads and changes semesters. getSemesterDetail and getSemester both take an id but ask different
 * routes, so their replies need not match. Making a semester current, archiving it and bringing it
 * back are PUTs that carry the id in the path and declare no body.
 */
import { del, fields, get, post, productApi, put } from '../table'

export const SemesterApi = productApi({
  getSemesterList: get('/tallora/semester/list', { query: fields, loading: '加载中...' }),
  getSemesterDetail: get('/tallora/semester/detail?id=<id>'),
  getSemester: get('/tallora/semester/get?id=<id>'),
  createSemester: post('/tallora/semester/create', { body: fields, toast: '创建成功' }),
  updateSemester: put('/tallora/semester/update', { body: fields, toast: '更新成功' }),
  deleteSemester: del('/tallora/semester/delete?id=<id>', { toast: '删除成功' }),
  setCurrentSemester: put('/tallora/semester/set-current?id=<id>', { toast: '设置成功' }),
  archiveSemester: put('/tallora/semester/archive?id=<id>', { toast: '归档成功' }),
  unarchiveSemester: put('/tallora/semester/unarchive?id=<id>', { toast: '取消归档成功' }),
})

export default SemesterApi
