/*
 * Declares the requests for goals together with their check-ins and milestones. A check-in is made
 * with the goal's id and a remark and cancelled with the id alone, both in the query of a POST.
 * Milestones are completed or skipped by `milestoneId` but deleted by `id`. `exportGoal` is no
 * table entry but the download function of `ExportApi`, so it answers a local path and rejects on
 * failure.
 */
import { del, fields, get, post, productApi, put } from '../table'
import { ExportApi } from './export'

/**
 * `getCheckInRecords` uses both ways of passing values: `goalId` has its place in the address, and
 * free fields are declared for the query beside it.
 */
export const GoalApi = productApi({
  getGoalList: get('/tallora/goal/list', { query: fields, loading: '加载中...' }),
  getGoalDetail: get('/tallora/goal/detail?id=<id>'),
  createGoal: post('/tallora/goal/create', { body: fields, toast: '创建成功' }),
  updateGoal: put('/tallora/goal/update', { body: fields, toast: '更新成功' }),
  deleteGoal: del('/tallora/goal/delete?id=<id>', { toast: '删除成功' }),
  checkIn: post('/tallora/goal/checkin', { query: ['goalId', 'remark'], toast: '打卡成功' }),
  cancelCheckIn: post('/tallora/goal/checkin/cancel', { query: ['goalId'], toast: '已取消打卡' }),
  getCheckInRecords: get('/tallora/goal/checkin/records?goalId=<goalId>', { query: fields, loading: true }),
  getCheckInStats: get('/tallora/goal/checkin/stats', { query: ['goalId'] }),
  getGoalProgress: get('/tallora/goal/progress', { query: ['goalId'] }),
  getMilestones: get('/tallora/goal-milestone/by-goal', { query: ['goalId'], loading: true }),
  createMilestone: post('/tallora/goal-milestone/create', { body: fields, toast: '创建成功' }),
  updateMilestone: put('/tallora/goal-milestone/update', { body: fields, toast: '更新成功' }),
  deleteMilestone: del('/tallora/goal-milestone/delete?id=<id>', { toast: '删除成功' }),
  completeMilestone: post('/tallora/goal-milestone/complete', { query: ['milestoneId'], toast: '已完成' }),
  skipMilestone: post('/tallora/goal-milestone/skip', { query: ['milestoneId'], toast: '已跳过' }),
  exportGoal: ExportApi.exportGoals,
})

export default GoalApi
