import { type Goal, isCheckedIn } from '#core/goal'
import { today } from '@/marlo/helper/today'
import { useGoalStore } from '@/marlo/store/goal'
import { complain, toast } from '@/phone/feedback'

/** Ticks a goal for today, or takes that back, and tells which. */
export async function toggleCheckIn(goal: Goal) {
  const { checkIn, cancelCheckIn, findGoal } = useGoalStore()
  toast('')
  if (isCheckedIn(goal, today.value))
    return (await cancelCheckIn(goal.id)) ? toast('已取消打卡') : complain('取消打卡失败')
  if (await checkIn(goal.id)) return toast('打卡成功！', { icon: 'success' })
  // on another device, as the server has just told
  if (isCheckedIn(findGoal(goal.id) ?? goal, today.value)) toast('今天已经打过卡了')
  else complain('打卡失败')
}
