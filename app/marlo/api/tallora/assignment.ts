/*
 * Declares the requests for assignments as a table that `productApi` turns into callable methods.
 * Create and update send a whole record as the body, while reading or deleting one record puts its
 * id into the address. The filtered lists and the two status changes name their values in the
 * query, even though the latter are PUTs.
 */
import { del, fields, get, post, productApi, put } from '../table'

export const AssignmentApi = productApi({
  createAssignment: post('/tallora/assignment/create', { body: fields, toast: '创建成功' }),
  updateAssignment: put('/tallora/assignment/update', { body: fields, toast: '更新成功' }),
  deleteAssignment: del('/tallora/assignment/delete?id=<id>', { toast: '删除成功' }),
  getAssignment: get('/tallora/assignment/get?id=<id>'),
  getAssignmentList: get('/tallora/assignment/list', { query: fields, loading: '加载中...' }),
  getAssignmentDetail: get('/tallora/assignment/detail?id=<id>'),
  getAssignmentListByStatus: get('/tallora/assignment/list-by-status', { query: ['status'] }),
  getAssignmentListByPriority: get('/tallora/assignment/list-by-priority', { query: ['priority'] }),
  getAssignmentListByCourse: get('/tallora/assignment/list-by-course', { query: ['scheduleId'] }),
  completeAssignment: put('/tallora/assignment/complete', { query: ['id'], toast: '已完成' }),
  updateAssignmentStatus: put('/tallora/assignment/status', { query: ['id', 'status'], toast: '状态已更新' }),
})

export default AssignmentApi
