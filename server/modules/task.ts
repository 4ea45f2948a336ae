import { textLimits } from '#core/limits'
import { taskStatus } from '#core/task'
import { dateTime, flag, id, list, oneOf, record, text, whole, within, words } from '../fields'
import { records } from '../records'
import { routes } from '../routes'

const { title, description, tags } = textLimits.task

const status = oneOf(0, 1, 2, 3).named('状态')

/** What a template says about the tasks that are made from it, too. */
export const plan = {
  title: text(title.longest).named(title.name).required,
  description: text(description.longest).named(description.name),
  priority: within(1, 4).named('优先级'),
  tags: words(tags.longest).named(tags.name),
  repeatType: oneOf(0, 1, 2, 3).named('重复方式'),
  repeatInterval: whole.or(1).named('重复间隔'),
  repeatDays: words(20).named('重复日'),
  repeatNthDay: whole.or(null).named('重复日'),
  subtasks: list(
    record({ title: text(200).named('子任务标题'), completed: flag, reminderTime: dateTime.named('提醒时间') }),
    100,
  ).named('子任务'),
}

export const tasks = records(
  'task',
  {
    ...plan,
    status,
    dueDate: dateTime.named('截止日期'),
    reminderTime: dateTime.named('提醒时间'),
    parentId: id,
    repeatEndDate: dateTime.named('重复结束日期'),
    sortOrder: whole,
    /** When it was done; statistics by day and hour live on it. */
    completeTime: dateTime.locked,
  },
  {
    filters: ['status'],
    search: { title: ['title'] },
    trash: 1,
    derive: (user, now, before) =>
      now.status === before?.status ? {} : { completeTime: now.status === taskStatus.done ? user.now : null },
  },
)

export default routes('/tallora/task', tasks.crud, {
  'PUT /status': {
    query: { id, status },
    run: ({ user, query }) => !!tasks.update(user, query.id, { status: query.status }),
  },
  'PUT /batch-complete': {
    body: list(id, 5000),
    run: ({ user, body }) => {
      for (const task of tasks.find(user, { id: body })) tasks.update(user, task.id, { status: taskStatus.done })
      return true
    },
  },
})
