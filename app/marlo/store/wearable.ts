// No page shows this yet, and no server answers: watches and health services. Each call is refused.
import { defineStore } from 'pinia'
import { type Ref, shallowRef } from 'vue'
import type { Envelope } from '#core/value'
import { WearableApi } from '@/marlo/api/tallora/wearable'
import { dataFrom } from './answers'

type Ask<Values extends unknown[]> = (...values: Values) => Promise<Envelope | false>
/**
 * Wraps a call so that its caller gets the data out of the envelope, with the call's own
 * parameters kept in the type. Nothing of the answer is stored here, unlike with the load methods.
 */
const telling =
  <Values extends unknown[]>(ask: Ask<Values>) =>
  (...values: Values) =>
    dataFrom(ask(...values))

/** What is read of each platform, and the call that tells it. */
const readings = {
  appleWatchConfig: WearableApi.getAppleWatchConfig,
  appleWatchActivityRings: WearableApi.getAppleWatchActivityRings,
  appleWatchTaskSummary: WearableApi.getAppleWatchTaskSummary,
  appleWatchHabits: WearableApi.getAppleWatchHabits,
  appleWatchComplications: WearableApi.getAppleWatchComplications,
  appleWatchOfflineCache: WearableApi.getAppleWatchOfflineCache,
  huaweiHealthConfig: WearableApi.getHuaweiHealthConfig,
  huaweiHealthSummary: WearableApi.getHuaweiHealthSummary,
  huaweiHealthStats: WearableApi.getHuaweiHealthStats,
  huaweiHealthSleepData: WearableApi.getHuaweiHealthSleepData,
  xiaomiZeppConfig: WearableApi.getXiaomiZeppConfig,
  xiaomiZeppSummary: WearableApi.getXiaomiZeppSummary,
  xiaomiZeppStats: WearableApi.getXiaomiZeppStats,
  xiaomiZeppSleepData: WearableApi.getXiaomiZeppSleepData,
}
type Readings = typeof readings
type Name = keyof Readings
/**
 * Derives the method names from the readings: appleWatchConfig gives loadAppleWatchConfig, with
 * the parameters of its API call.
 */
type Loads = { [N in Name as `load${Capitalize<N>}`]: (...values: Parameters<Readings[N]>) => Promise<unknown> }

/**
 * State and load methods both grow out of the readings table: a new line there adds a ref and its
 * loader without further code here.
 */
export const useWearableStore = defineStore('wearable', () => {
  const names = Object.keys(readings) as Name[]
  // One ref for each reading, null until its first answer. The cast is needed because
  // Object.fromEntries forgets which keys it was given.
  const told = Object.fromEntries(names.map(name => [name, shallowRef<unknown>(null)])) as Record<Name, Ref<unknown>>
  /** Keeps what it is told; without an answer the last one stays. */
  const load =
    (name: Name) =>
    async (...values: unknown[]) => {
      // The calls take different parameters, so they are cast to one common shape; callers get the
      // exact types back through Loads.
      const data = await dataFrom((readings[name] as Ask<unknown[]>)(...values))
      // Only null counts as no answer: a 0, an empty text or false would replace the former
      // reading. The caller still gets null when the old one stays.
      if (data !== null) told[name].value = data
      return data
    }
  // Must build the same names as the Loads type does. The cast below hides any difference from the
  // type checker, so change both together.
  const loads = names.map(name => [`load${name[0]!.toUpperCase()}${name.slice(1)}`, load(name)])

  return {
    ...told,
    ...(Object.fromEntries(loads) as Loads),
    uploadHealthKit: telling(WearableApi.uploadHealthKit),
    syncAppleWatch: telling(WearableApi.syncAppleWatch),
    completeAppleWatchHabit: telling(WearableApi.completeAppleWatchHabit),
    logAppleWatchMood: telling(WearableApi.logAppleWatchMood),
    getHuaweiHealthAuthUrl: telling(WearableApi.getHuaweiHealthAuthUrl),
    handleHuaweiHealthCallback: telling(WearableApi.handleHuaweiHealthCallback),
    syncHuaweiHealth: telling(WearableApi.syncHuaweiHealth),
    refreshHuaweiHealthToken: telling(WearableApi.refreshHuaweiHealthToken),
    validateHuaweiHealthConfig: telling(WearableApi.validateHuaweiHealthConfig),
    getXiaomiZeppAuthUrl: telling(WearableApi.getXiaomiZeppAuthUrl),
    handleXiaomiZeppCallback: telling(WearableApi.handleXiaomiZeppCallback),
    syncXiaomiZepp: telling(WearableApi.syncXiaomiZepp),
    refreshXiaomiZeppToken: telling(WearableApi.refreshXiaomiZeppToken),
    validateXiaomiZeppConfig: telling(WearableApi.validateXiaomiZeppConfig),
    clearData() {
      // Empties the refs in place, so pages that hold them see the change.
      for (const name of names) told[name].value = null
    },
  }
})

export default useWearableStore
