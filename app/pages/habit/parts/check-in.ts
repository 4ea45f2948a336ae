import type { Habit } from '#core/habit'
import { useBusy } from '@/marlo/page/busy'
import { useHabitStore } from '@/marlo/store/habit'
import { complain, toast } from '@/phone/feedback'

/** Ticks a habit for today and tells how that went. */
export const useCheckIn = () =>
  useBusy(async ({ id, checkedInToday }: Habit) => {
    if (checkedInToday) return toast('今天已经打过卡了')
    toast('')
    if (await useHabitStore().checkIn(id)) toast('打卡成功！', { icon: 'success' })
    else complain('打卡失败')
  })
