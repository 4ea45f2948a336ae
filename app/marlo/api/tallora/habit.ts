import { del, fields, get, post, productApi, put } from '../table'

// Moments travel in UTC, a bare day as it is; without a date it is this moment.
export const HabitApi = productApi({
  getHabitList: get('/tallora/plugin/habit/list', { query: fields, loading: '加载中...' }),
  getTodayHabits: get('/tallora/plugin/habit/today', { loading: true }),
  getHabitDetail: get('/tallora/plugin/habit/detail?id=<id>'),
  createHabit: post('/tallora/plugin/habit/create', { body: fields, toast: '创建成功' }),
  updateHabit: put('/tallora/plugin/habit/update', { body: fields, toast: '更新成功' }),
  deleteHabit: del('/tallora/plugin/habit/delete?id=<id>', { toast: '删除成功' }),
  checkIn: post('/tallora/plugin/habit/checkin', {
    body: ['habitId', 'date?', 'remark?', 'mood?'],
    sends: given => ({ date: new Date(), remark: '', ...given }),
    toast: '打卡成功',
    outcome: false, // there is one a day, however often it is made
  }),
  cancelCheckIn: post('/tallora/plugin/habit/checkin/cancel', {
    body: ['habitId', 'date?'],
    sends: given => ({ date: new Date(), ...given }),
    toast: '已取消打卡',
    outcome: false,
  }),
  updateHabitStatus: put('/tallora/plugin/habit/status?id=<id>&status=<status>', { toast: '状态更新成功' }),
})

export default HabitApi
