/*
 * Gives a habit one spreadsheet row, counting its kept days from the check-ins that are exported
 * alongside it.
 */
import type { Exported } from '../export'
import { type BareHabit, type HabitCheckIn, habitCategories, habitFrequencies, keptDays } from '../habit'

const states = { active: '进行中', paused: '已暂停', archived: '已归档' }

export default {
  // A category that isn't listed falls back to 其他, while an unlisted frequency leaves its cell
  // undefined.
  row: (habit, { habitCheckIns = [] }) => ({
    名称: habit.title,
    描述: habit.description,
    分类: habitCategories.find(({ value }) => value === habit.category)?.text ?? '其他',
    频率: habitFrequencies.find(({ value }) => value === habit.frequency)?.text,
    状态: states[habit.status as keyof typeof states],
    开始日期: habit.startDate,
    结束日期: habit.endDate,
    打卡天数: keptDays(habit.id, habitCheckIns as readonly HabitCheckIn[]).length,
  }),
} satisfies Exported<BareHabit>
