/*
 * Makes three sample periods, from two months ago up to the present month, and offers them with
 * calls to add, change and fetch. The cycle is computed from the same list, so a changed record
 * also renews the prediction.
 */
import { computed, reactive } from 'vue'
import { addMonths, monthOf } from '#core/month'
import { normalizePeriod } from '#core/period'
import { type Cycle, predictPeriod } from '#core/period-cycle'
import { today } from '@/marlo/helper/today'
import { sampleRecords } from '@/marlo/store/samples'

const days = [
  [-2, '05', '10'],
  [-1, '02', '07'],
  [0, '01', '05'],
] as const

/** In place of the store for those who aren't signed in. */
export function samplePeriods() {
  // With today in March 2027, the first row gives 2027-01-05 to 2027-01-10.
  const samples = days.map(([months, first, last], i) => {
    const month = addMonths(monthOf(today.value), months)
    return normalizePeriod({
      id: `prototype-period-${i + 1}`,
      startDate: `${month}-${first}`,
      endDate: `${month}-${last}`,
    })
  })
  const { list, create, update } = sampleRecords(samples, normalizePeriod)
  // `reactive` unwraps the refs, so callers read `periodList` and `cycle` without `.value`.
  return reactive({
    periodList: list,
    cycle: computed<Cycle>(() => ({ records: list.value, prediction: predictPeriod(list.value), today: today.value })),
    addPeriodRecord: create,
    updatePeriodRecord: update,
    fetchPeriodList: async () => list.value,
  })
}
