/*
 * Reads and changes plans. Unlike tables that write the id into the path, this one names it in the
 * query, for the detail read as for deleting, completing, postponing and progress. Hiding and
 * showing completed plans are keyed by planType and planCycle instead of an id, and
 * generatePlanCycle is a GET that takes a type and a date.
 */
import { del, fields, get, post, productApi, put } from '../table'

export const PlanApi = productApi({
  getPlanList: get('/tallora/plan/list', { query: fields }),
  getPlanDetail: get('/tallora/plan/get', { query: ['id'] }),
  createPlan: post('/tallora/plan/create', { body: fields, toast: '创建成功' }),
  updatePlan: put('/tallora/plan/update', { body: fields, toast: '更新成功' }),
  deletePlan: del('/tallora/plan/delete', { query: ['id'], toast: '删除成功' }),
  completePlan: put('/tallora/plan/complete', { query: ['id'], toast: '已完成' }),
  postponePlan: put('/tallora/plan/postpone', { query: ['id', 'newPlanCycle'], toast: '顺延成功' }),
  updateProgress: put('/tallora/plan/update-progress', { query: ['id', 'currentValue'], toast: '进度已更新' }),
  hideCompleted: put('/tallora/plan/hide-completed', { query: ['planType', 'planCycle'] }),
  showCompleted: put('/tallora/plan/show-completed', { query: ['planType', 'planCycle'] }),
  generatePlanCycle: get('/tallora/plan/generate-cycle', { query: ['planType', 'date'] }),
})

export default PlanApi
