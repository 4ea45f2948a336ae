/*
 * Keeps check-ins as offline records apart from their habits, and groups them so that one habit's
 * check-ins are found without going through the whole list. A tick is a record made here, and
 * taking it back deletes that record.
 */
import { defineStore } from 'pinia'
import { buildCheckInPayload, type HabitCheckIn, normalizeCheckIn } from '#core/habit'
import type { Id } from '#core/value'
import { HabitCheckInApi } from '@/marlo/api/tallora/habitCheckIn'
import { inGroups } from '@/marlo/offline/grouped'
import { offlineRecords } from '@/marlo/offline/records'

/** On which days habits were kept. Pages ask the habits' own store, which knows what follows from them. */
export const useHabitCheckInStore = defineStore('habitCheckIn', () => {
  const checkIns = offlineRecords<HabitCheckIn>({
    dataType: 'habitCheckIn',
    calls: HabitCheckInApi,
    payload: buildCheckInPayload,
    normalize: normalizeCheckIn,
  })
  const checkInList = checkIns.list
  const byHabit = inGroups(checkInList, ({ habitId }) => String(habitId))

  return {
    checkInList,
    // `String` is needed here and in the grouping alike: 7 and '7' must reach the same group.
    checkInsOf: (habitId: Id) => byHabit.of(String(habitId)),
    isKnown: checkIns.isKnown,
    failed: checkIns.failed,
    openCheckInList: checkIns.openList,
    createCheckIn: checkIns.create,
    deleteCheckIn: checkIns.remove,
    resetState: checkIns.reset,
  }
})

export default useHabitCheckInStore
