/*
 * Declares the five requests for exams. Records to create or change travel as the body, and a
 * single exam is named by its id in the address.
 */
import { del, fields, get, post, productApi, put } from '../table'

export const ExamApi = productApi({
  getExamList: get('/tallora/exam/list', { query: fields, loading: '加载中...' }),
  getExamDetail: get('/tallora/exam/detail?id=<id>'),
  createExam: post('/tallora/exam/create', { body: fields, toast: '创建成功' }),
  updateExam: put('/tallora/exam/update', { body: fields, toast: '更新成功' }),
  deleteExam: del('/tallora/exam/delete?id=<id>', { toast: '删除成功' }),
})

export default ExamApi
