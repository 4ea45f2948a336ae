import type { Fields, Id } from '#core/value'
import type { CallOptions } from '@/marlo/request'
import { del, fields, get, post, productApi, put } from '../table'

const apply = post('/tallora/task-template/apply', { body: fields, toast: '应用成功' })

export const TaskTemplateApi = productApi({
  getTemplates: get('/tallora/task-template/list', { query: fields, loading: '加载中...' }),
  getTemplate: get('/tallora/task-template/detail?id=<id>'),
  createTemplate: post('/tallora/task-template/create', { body: fields, toast: '创建成功' }),
  updateTemplate: put('/tallora/task-template/update', { body: fields, toast: '更新成功' }),
  deleteTemplate: del('/tallora/task-template/delete?id=<id>', { toast: '删除成功' }),
  applyTemplate: Object.assign(
    (templateId: Id, params?: Fields, options?: CallOptions) => apply({ templateId, ...params }, options),
    { endpoint: apply.endpoint },
  ),
})

export default TaskTemplateApi
