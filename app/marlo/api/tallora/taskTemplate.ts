/*
 * Keeps task templates and applies them. Applying is the one call that reshapes what it was given
 * before sending it.
 */
import { fieldsOf } from '#core/value'
import { del, fields, get, post, productApi, put } from '../table'

export const TaskTemplateApi = productApi({
  getTemplates: get('/tallora/task-template/list', { query: fields, loading: '加载中...' }),
  getTemplate: get('/tallora/task-template/detail?id=<id>'),
  createTemplate: post('/tallora/task-template/create', { body: fields, toast: '创建成功' }),
  updateTemplate: put('/tallora/task-template/update', { body: fields, toast: '更新成功' }),
  deleteTemplate: del('/tallora/task-template/delete?id=<id>', { toast: '删除成功' }),
  applyTemplate: post('/tallora/task-template/apply', {
    body: ['templateId', 'params?'],
    // Lifts the params to the top level beside templateId, so { templateId: 7, params: { title:
    // 'A' } } is meant to go out as { templateId: 7, title: 'A' }. They are spread last, so a
    // templateId among them would win over the first.
    sends: ({ templateId, params }) => ({ templateId, ...fieldsOf(params) }),
    toast: '应用成功',
  }),
})

export default TaskTemplateApi
