/*
 * Exports tasks both as spreadsheet rows and as entries of the Markdown document, with the same
 * status label in each.
 */
import type { Exported } from '../export'
import { bold } from '../markdown'
import { type Task, taskPriorities, taskStatusLabel } from '../task'

export default {
  row: task => ({
    ID: task.id,
    标题: task.title,
    状态: taskStatusLabel(task.status),
    优先级: taskPriorities.find(({ value }) => value === task.priority)?.label,
    截止日期: task.dueDate,
    创建时间: task.createTime,
  }),
  heading: '## ✅ 事项列表',
  // A task without a due date takes a single line.
  lines: ({ title, status, dueDate }) => [
    `${bold(title)} - ${taskStatusLabel(status)}`,
    ...(dueDate ? [`- 截止日期：${dueDate}`] : []),
  ],
} satisfies Exported<Task>
