import { defineStore } from 'pinia'
import { computed } from 'vue'
import { buildCheckInPayload, type HabitCheckIn, normalizeCheckIn } from '#core/habit'
import { groupBy, type Id } from '#core/value'
import { HabitCheckInApi } from '@/marlo/api/tallora/habitCheckIn'
import { offlineRecords } from '@/marlo/offline/records'

/** On which days habits were kept. Pages ask the habits' own store, which knows what follows from them. */
export const useHabitCheckInStore = defineStore('habitCheckIn', () => {
  const checkIns = offlineRecords<HabitCheckIn>({
    dataType: 'habitCheckIn',
    calls: HabitCheckInApi,
    payload: buildCheckInPayload,
    normalize: normalizeCheckIn,
    references: { habitId: 'habit' },
  })
  const checkInList = checkIns.list
  const byHabit = computed(() => new Map(groupBy(checkInList.value, ({ habitId }) => String(habitId))))

  return {
    checkInList,
    checkInsOf: (habitId: Id) => byHabit.value.get(String(habitId)) ?? [],
    openCheckInList: checkIns.openList,
    createCheckIn: checkIns.create,
    deleteCheckIn: checkIns.remove,
    resetState: checkIns.reset,
  }
})

export default useHabitCheckInStore
