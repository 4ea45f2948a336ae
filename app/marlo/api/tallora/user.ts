import type { Experience, UserStats } from '#core/experience'
import { fields, get, of, post, productApi } from '../table'

export const UserExperienceApi = productApi({
  getExperience: get('/tallora/user/experience', { reply: of<Experience>, loading: false }),
  // a point comes on top of what the user did: it covers no page, and one that doesn't count is no error to him
  addExperience: post('/tallora/user/experience/add', {
    body: fields,
    loading: false,
    toast: '经验值增加成功',
    silent: true,
    outcome: false,
    timeout: 10_000,
  }),
  deductExperience: post('/tallora/user/experience/deduct', {
    body: fields,
    loading: false,
    silent: true,
    outcome: false,
    timeout: 10_000,
  }),
  getStats: get('/tallora/user/stats', { reply: of<UserStats>, loading: false }),
  onTaskCompleted: post('/tallora/user/task-completed', { body: fields }),
  onTaskOverdue: post('/tallora/user/task-overdue', { body: fields }),
})

export default UserExperienceApi
