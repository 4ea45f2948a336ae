/*
 * Gives a plan one spreadsheet row; a category that planTags doesn't list is written as it stands,
 * so its text isn't lost.
 */
import type { Exported } from '../export'
import { type Plan, planKindOf, planTags } from '../plan'

export default {
  row: plan => ({
    标题: plan.title,
    类型: planKindOf(plan.type).text,
    开始日期: plan.startDate,
    结束日期: plan.endDate,
    状态: plan.completed ? '已完成' : '进行中',
    标签: planTags.find(({ value }) => value === plan.category)?.text ?? plan.category,
    备注: plan.note,
  }),
} satisfies Exported<Plan>
