/*
 * Loads the user's statistics and experience from the server together. The experience goes into
 * its store, the statistics stay here and replace the device's own count as soon as they arrive.
 */
import { computed, shallowRef } from 'vue'
import type { UserStats } from '#core/experience'
import { countTasks } from '#core/profile'
import { isOk } from '#core/value'
import { UserExperienceApi } from '@/marlo/api/tallora/user'
import { useExperienceStore } from '@/marlo/store/experience'
import { useTodoStore } from '@/marlo/store/todo'
import { newest } from './newest'

/** The user's figures and level. Until the server has counted, the device counts its own tasks, once it has them all. */
export function useFigures() {
  const told = shallowRef<UserStats>()
  const stats = computed((): Partial<UserStats> => {
    const { taskList, hasAll } = useTodoStore()
    return told.value ?? (hasAll ? countTasks(taskList) : {})
  })

  const quiet = { isKept: true, timeout: 10_000 }
  const ask = newest(() => Promise.all([UserExperienceApi.getStats(quiet), UserExperienceApi.getExperience(quiet)]))
  async function load() {
    const [counted, experience] = (await ask()) ?? []
    if (isOk(experience)) useExperienceStore().setExperience(experience.data)
    if (isOk(counted)) told.value = counted.data
    // Only `false` counts as failure. A question overtaken by a newer one leaves `counted`
    // undefined and answers true, since the newer one reports for itself.
    return counted !== false
  }
  return { stats, load }
}
