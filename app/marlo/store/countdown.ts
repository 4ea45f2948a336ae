/*
 * Keeps countdowns as offline records and derives from them the nearest ones, the days left and
 * the ones reached today. `offlineRecords` carries loading, writing and lookup, and the store
 * hands its members on under countdown names. `upcomingCountdowns` reads the shared list and
 * `today`, so it follows a change of either. `checkCountdownReached` has to be called, and works
 * on whatever the list holds then.
 */
import { defineStore } from 'pinia'
import { computed } from 'vue'
import { buildCountdownPayload, type Countdown, daysLeft, groupCountdowns, normalizeCountdown } from '#core/countdown'
import { isRecord } from '#core/value'
import { CountdownApi } from '@/marlo/api/tallora/countdown'
import { today } from '@/marlo/helper/today'
import { offlineRecords } from '@/marlo/offline/records'
import { automationService } from '@/marlo/service/automation'

export const useCountdownStore = defineStore('countdown', () => {
  const countdowns = offlineRecords<Countdown>({
    dataType: 'countdown',
    calls: {
      list: CountdownApi.getCountdownList,
      detail: CountdownApi.getCountdownDetail,
      create: CountdownApi.createCountdown,
      update: CountdownApi.updateCountdown,
      delete: CountdownApi.deleteCountdown,
    },
    payload: buildCountdownPayload,
    normalize: normalizeCountdown,
    tempPrefix: 'temp_countdown_',
    names: [
      ['isRepeat', 'isRepeating'],
      ['backgroundColor', 'gradient'],
    ],
  })
  const countdownList = countdowns.list

  const upcomingCountdowns = computed(() => {
    const groups = groupCountdowns(countdownList.value, today.value)
    // Joined from near to far before the cut, with past days left out: offsets 3, 0, 9, -2, 40, 0,
    // 1, 7 give 0, 0, 1, 3, 7.
    return [...groups.today, ...groups.soon, ...groups.later].slice(0, 5).map(({ countdown }) => countdown)
  })

  /** Of a countdown, or of a day that doesn't return. */
  const calculateDays = (value: unknown) =>
    daysLeft(normalizeCountdown(isRecord(value) && 'targetDate' in value ? value : { targetDate: value }), today.value)

  /** Sets off the automation rules for the days that are reached today; answers how many these are. */
  function checkCountdownReached() {
    const reached = groupCountdowns(countdownList.value, today.value).today
    for (const { countdown } of reached) {
      const { id, title, targetDate, type, description } = countdown
      // Not waited for, so the count says how many days were reached, not how many rules ran.
      // Nothing is remembered here: a second call on the same day hands the service the same
      // records again.
      void automationService.triggerCountdownReached(id, { title, targetDate, type, description })
    }
    return reached.length
  }

  return {
    countdownList,
    currentCountdown: countdowns.current,
    loading: countdowns.loading,
    failed: countdowns.failed,
    upcomingCountdowns,
    findCountdown: countdowns.find,
    setCountdowns: countdowns.setRecords,
    fetchCountdownList: countdowns.fetchList,
    openCountdownList: countdowns.openList,
    fetchCountdownDetail: countdowns.fetchDetail,
    createCountdown: countdowns.create,
    updateCountdown: countdowns.update,
    deleteCountdown: countdowns.remove,
    calculateDays,
    checkCountdownReached,
    resetState: countdowns.reset,
  }
})

export default useCountdownStore
