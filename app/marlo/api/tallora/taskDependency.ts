/*
 * Creates, deletes and looks up links between tasks. deleteDependency names the pair by taskId and
 * dependsOnTaskId in the query, unlike the call of that name in TaskApi, which sends them in the
 * body to another route.
 */
import { del, fields, get, post, productApi } from '../table'

export const TaskDependencyApi = productApi({
  getDependencies: get('/tallora/task-dependency/list', { query: ['taskId'] }),
  createDependency: post('/tallora/task-dependency/create', { body: fields, toast: '依赖关系创建成功' }),
  deleteDependency: del('/tallora/task-dependency/delete', { query: ['taskId', 'dependsOnTaskId'] }),
  getBlockingTasks: get('/tallora/task-dependency/blocking-tasks', { query: ['taskId'] }),
  getDependentTasks: get('/tallora/task/dependencies', { query: ['taskId'] }),
})

export default TaskDependencyApi
