/*
 * Reads and changes tasks, singly or in batches, and their dependencies. searchTask is the list
 * route with just a title, and a dependency is made and deleted on one route by POST and DELETE.
 * Exporting is not described here but borrowed from ExportApi.
 */
import type { Id } from '#core/value'
import { del, fields, get, of, post, productApi, put } from '../table'
import { ExportApi } from './export'

/**
 * The batch calls differ in shape: batchCompleteTasks takes the array of ids as its whole body,
 * while the others that name ids wrap them in an object beside a status, an update or a new
 * parent. exportTask is read from ExportApi while this module loads, so an import cycle back from
 * there would find one of the two not yet ready.
 */
export const TaskApi = productApi({
  getTaskList: get('/tallora/task/list', { query: fields, loading: '加载中...' }),
  getTaskDetail: get('/tallora/task/detail?id=<id>'),
  createTask: post('/tallora/task/create', { body: fields, toast: '创建成功' }),
  updateTask: put('/tallora/task/update', { body: fields, toast: '更新成功' }),
  deleteTask: del('/tallora/task/delete?id=<id>', { toast: '删除成功' }),
  updateTaskStatus: put('/tallora/task/status', { query: ['id', 'status', 'next?'] }),
  batchUpdateTaskStatus: put('/tallora/task/batch-update-status', { body: ['ids', 'status'] }),
  getTodayTasks: get('/tallora/task/today'),
  getTaskStats: get('/tallora/task/stats'),
  getTaskDependencies: get('/tallora/task/dependencies', { query: ['taskId'] }),
  createDependency: post('/tallora/task/dependency', { body: fields, toast: '依赖创建成功' }),
  deleteDependency: del('/tallora/task/dependency', { body: ['taskId', 'dependsOnTaskId'], toast: '依赖删除成功' }),
  batchUpdateTasks: put('/tallora/task/batch-update', { body: ['ids', 'update'], toast: '批量更新成功' }),
  batchMoveTasks: put('/tallora/task/batch-move', { body: ['ids', 'newParentId'], toast: '批量移动成功' }),
  completeTask: put('/tallora/task/complete', { query: ['id'] }),
  batchCompleteTasks: put('/tallora/task/batch-complete', { body: of<Id[]>, toast: '批量完成成功' }),
  exportTask: ExportApi.exportTasks,
  searchTask: get('/tallora/task/list', { query: ['title'] }),
  getEnhancedTaskList: get('/tallora/task/enhanced-list', { query: fields }),
  getOverdueTasks: get('/tallora/task/overdue', {
    query: ['postponeOverdue?'],
    // The default is sent explicitly: {} goes out as { postponeOverdue: false }, and only a value
    // from the caller changes it.
    sends: given => ({ postponeOverdue: false, ...given }),
  }),
  batchUpdateDisplayOrder: put('/tallora/task/update-display-order', { body: fields, toast: '排序已更新' }),
})

export default TaskApi
