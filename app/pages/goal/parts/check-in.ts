import { type Goal, isCheckedIn } from '#core/goal'
import { today } from '@/marlo/helper/today'
import { useBusy } from '@/marlo/page/busy'
import { useGoalStore } from '@/marlo/store/goal'
import { complain, toast } from '@/phone/feedback'

/** Ticks a goal for today, once. */
export const useCheckIn = () =>
  useBusy(async ({ id }: Goal) => {
    const store = useGoalStore()
    const isDone = () => isCheckedIn(store.findGoal(id) ?? { checkinRecords: [] }, today.value)
    if (isDone()) return toast('今天已经打过卡了')
    toast('')
    if (await store.checkIn(id)) return toast('打卡成功！', { icon: 'success' })
    // on another device, as the server has just told
    if (isDone()) toast('今天已经打过卡了')
    else complain('打卡失败')
  })
