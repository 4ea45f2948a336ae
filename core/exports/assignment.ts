/*
 * Gives an assignment one row; status serves as an index, so 0 reads 未开始 and 2 reads 已完成.
 */
import type { Assignment } from '../assignment'
import type { Exported } from '../export'

export default {
  row: assignment => ({
    标题: assignment.title,
    课程: assignment.courseName,
    描述: assignment.description,
    截止日期: assignment.dueDate,
    状态: ['未开始', '进行中', '已完成'][assignment.status],
  }),
} satisfies Exported<Assignment>
