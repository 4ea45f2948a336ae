import type { Habit } from '#core/habit'
import { useHabitStore } from '@/marlo/store/habit'
import { complain, toast } from '@/phone/feedback'

/** Ticks a habit for today, or takes that back, and tells which. */
export async function toggleCheckIn({ id, checkedInToday }: Habit) {
  toast('')
  const isDone = await useHabitStore().toggleCheckIn(id)
  if (!isDone) complain(checkedInToday ? '取消打卡失败' : '打卡失败')
  else if (checkedInToday) toast('已取消打卡')
  else toast('打卡成功！', { icon: 'success' })
}
