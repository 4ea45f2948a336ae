import { fields, get, post, productApi } from '../table'

export const UserExperienceApi = productApi({
  getExperience: get('/tallora/user/experience', { loading: false }),
  addExperience: post('/tallora/user/experience/add', { body: fields, toast: '经验值增加成功' }),
  deductExperience: post('/tallora/user/experience/deduct', { body: fields }),
  getStats: get('/tallora/user/stats', { loading: false }),
  onTaskCompleted: post('/tallora/user/task-completed', { body: fields }),
  onTaskOverdue: post('/tallora/user/task-overdue', { body: fields }),
})

export default UserExperienceApi
