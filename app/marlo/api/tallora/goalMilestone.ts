// No page uses these calls yet.
import { del, fields, get, post, productApi, put } from '../table'

/**
 * The calls by goal and those that create, update, delete, complete or skip go to the same routes
 * as the milestone calls of `GoalApi`, so a changed route concerns both tables. Completing and
 * skipping name the record `milestoneId`, whereas reading and deleting name it `id`.
 */
export const GoalMilestoneApi = productApi({
  getGoalMilestoneList: get('/tallora/goal-milestone/list', { query: fields, loading: '加载中...' }),
  getGoalMilestonePage: get('/tallora/goal-milestone/page', { query: fields, loading: '加载中...' }),
  getMilestonesByGoalId: get('/tallora/goal-milestone/by-goal', { query: ['goalId'], loading: true }),
  getGoalMilestoneDetail: get('/tallora/goal-milestone/get?id=<id>'),
  createGoalMilestone: post('/tallora/goal-milestone/create', { body: fields, toast: '创建成功' }),
  updateGoalMilestone: put('/tallora/goal-milestone/update', { body: fields, toast: '更新成功' }),
  deleteGoalMilestone: del('/tallora/goal-milestone/delete?id=<id>', { toast: '删除成功' }),
  completeMilestone: post('/tallora/goal-milestone/complete', { query: ['milestoneId'], toast: '已完成' }),
  skipMilestone: post('/tallora/goal-milestone/skip', { query: ['milestoneId'], toast: '已跳过' }),
})

export default GoalMilestoneApi
