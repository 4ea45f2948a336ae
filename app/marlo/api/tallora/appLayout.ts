// No page uses these calls yet.
import { del, fields, get, post, productApi, put } from '../table'

/**
 * Deletion names its record in the body, not in the address, and reordering sends its whole list
 * under the one name `items`. `toggleVisibility` sends an explicit `isVisible` beside the id, so
 * the caller has to work out the wanted state first.
 */
export const AppLayoutApi = productApi({
  getAppLayoutList: get('/tallora/app-layout/list'),
  getVisibleAppLayoutList: get('/tallora/app-layout/visible'),
  initializeAppLayout: post('/tallora/app-layout/initialize', { toast: '初始化成功' }),
  createAppLayout: post('/tallora/app-layout/create', { body: fields, toast: '添加成功' }),
  updateAppLayout: put('/tallora/app-layout/update', { body: fields, toast: '更新成功' }),
  deleteAppLayout: del('/tallora/app-layout/delete', { body: ['id'], toast: '删除成功' }),
  batchUpdateOrder: put('/tallora/app-layout/update-order', { body: ['items'], toast: '排序更新成功' }),
  toggleVisibility: put('/tallora/app-layout/toggle-visibility', { body: ['id', 'isVisible'] }),
})

export default AppLayoutApi
