// What the user doesn't want to hear of again. Only this device knows it.
import { computed, type Ref, ref } from 'vue'
import { type AnomalyReport, type HabitAnomaly, type SpendingAnomaly, withCounts } from '#core/insight'
import { listOf, textOf } from '#core/value'
import { storage } from '@/phone/storage'

const key = 'tallora-ignored-anomalies'
/** They are of the last seven days: older ones don't come back. */
const most = 100

const nameOf = (anomaly: SpendingAnomaly | HabitAnomaly) =>
  'goalId' in anomaly ? `${anomaly.goalId} ${anomaly.lastMissedDate}` : `${anomaly.anomalyDate} ${anomaly.categoryName}`

export function useIgnored(found: Ref<AnomalyReport | null>) {
  const ignored = ref(listOf(storage.get(key)).map(textOf))
  const isMeant = (anomaly: SpendingAnomaly | HabitAnomaly) => !ignored.value.includes(nameOf(anomaly))
  const report = computed(() => {
    if (!found.value) return undefined
    const { spendingAnomalies, habitAnomalies } = found.value
    return withCounts({
      ...found.value,
      spendingAnomalies: spendingAnomalies.filter(isMeant),
      habitAnomalies: habitAnomalies.filter(isMeant),
    })
  })
  function ignore(anomaly?: SpendingAnomaly | HabitAnomaly) {
    if (!anomaly) return
    ignored.value = [...ignored.value, nameOf(anomaly)].slice(-most)
    storage.set(key, ignored.value)
  }
  return { report, ignore }
}
