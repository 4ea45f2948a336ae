/*
 * Holds the period records and reckons from them, on the device, what comes next. `offlineRecords`
 * is given the server calls and the rules for payload, names and merging, and supplies the list.
 * From that list follows `periodList`, then `prediction`, then `cycle`, which joins both with
 * today and feeds the marks and the days of a month. A change of the list therefore moves all of
 * these on without a further call. Summaries, trends and patterns are asked of the server and not
 * kept here.
 */
import { defineStore } from 'pinia'
import { computed } from 'vue'
import type { Day } from '#core/date'
import { daysBetween, toDateString } from '#core/date'
import { buildPeriodPayload, mergeSymptoms, normalizePeriod, type PeriodRecord } from '#core/period'
import type { Cycle } from '#core/period-cycle'
import {
  asExpected,
  averageCycle,
  oldestFirst,
  periodDays,
  periodMarks,
  periodsOf,
  phaseOf,
  predictPeriod,
} from '#core/period-cycle'
import { flowChoices } from '#core/period-settings'
import { type Draft, rowsOf } from '#core/value'
import { PeriodApi } from '@/marlo/api/tallora/period'
import { today } from '@/marlo/helper/today'
import { offlineRecords } from '@/marlo/offline/records'
import { dataFrom } from './answers'
import { usePeriodSettingsStore } from './period-settings'

export const usePeriodStore = defineStore('period', () => {
  const periods = offlineRecords<PeriodRecord>({
    dataType: 'period',
    tempPrefix: 'temp_period_',
    calls: {
      list: PeriodApi.getPeriodList,
      detail: PeriodApi.getPeriodDetail,
      create: PeriodApi.recordPeriod,
      update: PeriodApi.updatePeriod,
      delete: PeriodApi.deletePeriod,
    },
    payload: buildPeriodPayload,
    normalize: normalizePeriod,
    merge: { symptoms: mergeSymptoms },
    names: [
      ['startDate', 'date'],
      ['remark', 'note', 'notes'],
      ['flow', 'intensity'],
      ['nextPredictedDate', 'nextPeriodDate'],
    ],
  })
  const periodList = computed(() => asExpected(periods.list.value))

  /** The server reckons by the same rules, but may not have heard of what was just written here. */
  const prediction = computed(() => predictPeriod(periodList.value))

  // Records, prediction and today travel as one value, so that the marks of today and the days of
  // a month are worked out from the same state.
  const cycle = computed<Cycle>(() => ({
    records: periodList.value,
    prediction: prediction.value,
    today: today.value,
  }))
  const marks = computed(() => periodMarks(today.value, cycle.value))
  const lastPeriod = computed(() => oldestFirst(periodList.value).at(-1) ?? null)
  /** Its first day, also where each of its days is a record. */
  const lastPeriodDate = computed(() => periodsOf(periodList.value).at(-1)?.startDate ?? null)
  const nextPeriodDate = computed(() => prediction.value?.nextPredictedDate ?? null)

  /** The next start, and the days until it: negative when it is late. */
  function calculateCycle() {
    // Without a prediction this is null, and null is then the whole answer, not an object with
    // empty fields. With today at 2026-12-30 and the next start at 2027-01-02, `daysUntil` is 3.
    const nextDate = nextPeriodDate.value
    return nextDate && { nextDate, daysUntil: daysBetween(today.value, nextDate) }
  }
  function getCyclePhase(day: Day) {
    const first = lastPeriodDate.value
    // The first day counts as day 1: for a period from 2027-01-02, the 5th is 3 + 1 = day 4. Day 0
    // stands for no known period, and length 0 for no prediction.
    return phaseOf(first ? daysBetween(first, day) + 1 : 0, prediction.value?.cycleLength ?? 0)
  }

  /** What isn't given is as the user usually records it. */
  function recordPeriod(input: Draft<PeriodRecord>) {
    // Where a record already starts on that day, the input goes on as it is: the usual values
    // would look like something the user had given for it.
    if (periodList.value.some(({ startDate }) => startDate === toDateString(input.startDate)))
      return periods.create(input)
    // The settings are read at each call, so a default changed a moment ago already counts.
    const { defaultFlow, defaultCycle, defaultDuration } = usePeriodSettingsStore().settings
    const flow = flowChoices[defaultFlow].recorded
    // The user's own average goes before the setting, which serves only while there is no average.
    const cycle = averageCycle(periodList.value) ?? defaultCycle
    // The input is spread last and wins over the usual values. A key that is present but undefined
    // wins too, so leave out what isn't known.
    return periods.create({ flow, cycle, duration: defaultDuration, ...input })
  }

  return {
    periodList,
    prediction,
    loading: periods.loading,
    failed: periods.failed,
    cycle,
    lastPeriod,
    lastPeriodDate,
    nextPeriodDate,
    isInPeriod: computed(() => marks.value.includes('period')),
    isOvulation: computed(() => marks.value.includes('ovulation')),
    isFertile: computed(() => marks.value.includes('fertile')),
    isPredicted: computed(() => marks.value.includes('predicted')),
    calculateCycle,
    // The month is counted from 1 and padded to two digits: 2027 and 1 give `2027-01`.
    getPeriodDays: (year: number, month: number) =>
      periodDays(`${year}-${String(month).padStart(2, '0')}`, cycle.value),
    getCyclePhase,
    setPeriods: periods.setRecords,
    fetchPeriodList: periods.fetchList,
    openPeriodList: periods.openList,
    fetchPeriodDetail: periods.fetchDetail,
    recordPeriod,
    addPeriodRecord: recordPeriod,
    updatePeriodRecord: periods.update,
    deletePeriodRecord: periods.remove,
    // Fetches the list only to have it fresh; the answer is the prediction reckoned here, which
    // also covers records the server lacks.
    getPrediction: () => periods.fetchList().then(() => prediction.value),
    getFertileWindow: () => dataFrom(PeriodApi.getFertileWindow()),
    getSummary: (year: number, month: number) => dataFrom(PeriodApi.getSummary(year, month)),
    generateSummary: (year: number, month: number) => dataFrom(PeriodApi.generateSummary(year, month)),
    getSummaryList: async (first: Day, last: Day) => rowsOf(await dataFrom(PeriodApi.getSummaryList(first, last))),
    getPeriodTrends: (months = 6) => dataFrom(PeriodApi.getPeriodTrends(months)),
    getSymptomPatterns: (months = 6) => dataFrom(PeriodApi.getSymptomPatterns(months)),
    getMoodPatterns: (months = 6) => dataFrom(PeriodApi.getMoodPatterns(months)),
  }
})

export default usePeriodStore
