/*
 * Keeps five-year plans as offline records and, on opening, sends up the plans that were kept
 * under `five_year_plans`. The list is opened first, because `sendFormer` looks in it for the
 * built-in first plan.
 */
import { defineStore } from 'pinia'
import { type FiveYearPlan, firstFiveYearPlan, normalizeFiveYearPlan } from '#core/five-year'
import { changedFields, type Draft, listOf } from '#core/value'
import { FiveYearPlanApi } from '@/marlo/api/tallora/fiveYearPlan'
import { offlineRecords } from '@/marlo/offline/records'
import { write } from '@/marlo/offline/write'
import { sendUp } from './send-up'

const payload = ({ label, startYear, endYear, remark }: Draft<FiveYearPlan>) => ({ label, startYear, endYear, remark })

export const useFiveYearPlanStore = defineStore('fiveYearPlan', () => {
  const plans = offlineRecords<FiveYearPlan>({
    dataType: 'fiveYearPlan',
    calls: FiveYearPlanApi,
    payload,
    normalize: normalizeFiveYearPlan,
    firsts: [firstFiveYearPlan],
  })

  async function openList() {
    await plans.openList()
    await sendUp('five_year_plans', sendFormer)
    return true
  }
  /** Each goes under the id that the phone gave it: however often it is sent, it is there once. */
  async function sendFormer(kept: unknown) {
    const former = listOf(kept).map(normalizeFiveYearPlan)
    const first = former.find(({ id }) => id === '5y-1')
    const { id } = firstFiveYearPlan
    const changes = first && changedFields(payload(firstFiveYearPlan), payload(first))
    // The former '5y-1' is the first plan: its changed fields go onto the one that is there, and
    // when the kept list lacks it, that one is removed.
    if (plans.find(id)) await (changes ? plans.update({ ...changes, id }) : plans.remove(id))
    for (const plan of former.filter(plan => plan !== first)) {
      const made = { dataType: 'fiveYearPlan', operation: 'create', data: payload(plan) } as const
      // One refusal stops the run and answers false. Plans written before it stay written, and
      // their ids, such as `temp_5y-2` for '5y-2', are the same next time.
      if ((await write({ ...made, tempId: `temp_${plan.id}` })).state === 'refused') return false
    }
    return true
  }

  return { ...plans, openList }
})

export default useFiveYearPlanStore
