// No page uses these calls yet.
import { fields, get, post, productApi, put } from '../table'

/**
 * The reads turn loading off, and so does refreshWidget; the quick writes show a message instead.
 * Each of the data reads with a limit has its own default, sent unless the caller gives another.
 */
export const WidgetApi = productApi({
  getAllWidgetData: get('/tallora/widget/all', {
    query: fields,
    // The caller's list replaces the default one, it is not merged with it: { widgetTypes:
    // ['memo'] } asks for memos alone, still with a limit of 5.
    sends: given => ({ widgetTypes: ['task', 'habit', 'countdown', 'memo'], limit: 5, ...given }),
    loading: false,
  }),
  getTaskWidgetData: get('/tallora/widget/task', {
    query: fields,
    // { status: 1 } goes out as { limit: 5, status: 1 }; a limit from the caller takes the place
    // of the 5.
    sends: given => ({ limit: 5, ...given }),
    loading: false,
  }),
  getHabitWidgetData: get('/tallora/widget/habit', {
    query: fields,
    // Set apart from the task widget's equal default, so either can change without the other.
    sends: given => ({ limit: 5, ...given }),
    loading: false,
  }),
  getCountdownWidgetData: get('/tallora/widget/countdown', {
    query: fields,
    // The two defaults are overridden one by one: { days: 7 } becomes { limit: 3, days: 7 }.
    sends: given => ({ limit: 3, days: 30, ...given }),
    loading: false,
  }),
  getQuickAddWidgetData: get('/tallora/widget/quick-add', { loading: false }),
  quickCreateTask: post('/tallora/widget/task/quick-create', { body: fields, toast: '创建成功' }),
  quickCreateMemo: post('/tallora/widget/memo/quick-create', { body: fields, toast: '创建成功' }),
  quickRecordMood: post('/tallora/widget/mood/quick-record', { body: fields, toast: '记录成功' }),
  completeTask: put('/tallora/widget/task/complete', { query: ['id'] }),
  checkInHabit: post('/tallora/widget/habit/checkin', { body: ['habitId'] }),
  cancelHabitCheckIn: post('/tallora/widget/habit/cancel-checkin', { body: ['habitId'] }),
  getWidgetSummary: get('/tallora/widget/summary', { loading: false }),
  refreshWidget: post('/tallora/widget/refresh', { body: ['widgetType'], loading: false }),
})

export default WidgetApi
