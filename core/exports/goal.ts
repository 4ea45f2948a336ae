/*
 * Gives a goal one spreadsheet row; any status other than completed reads 进行中, and the progress
 * stands beside target and unit.
 */
import type { Exported } from '../export'
import { type Goal, goalStatus } from '../goal'

export default {
  row: goal => ({
    标题: goal.title,
    描述: goal.description,
    状态: goal.status === goalStatus.completed ? '已达成' : '进行中',
    完成: goal.currentValue,
    目标: goal.targetValue,
    单位: goal.unit,
    开始日期: goal.startDate,
    结束日期: goal.endDate,
  }),
} satisfies Exported<Goal>
