/*
 * Keeps the period settings on the device and sends the server what was changed here. `saved`
 * holds the server's values as last known, and where `settings` differs from it, something is
 * still unsent. Both are replaced together in `keep`, which also writes them to storage, so an
 * unsent change outlives a restart. `save` keeps first and sends after; `load` sends what is
 * unsent instead of reading over it.
 */
import { defineStore } from 'pinia'
import { shallowRef } from 'vue'
import type { PeriodSettings } from '#core/period-settings'
import { normalizePeriodSettings, periodSettingsIn, withPeriodSettings } from '#core/period-settings'
import { parseSettingsJson, type Setting } from '#core/setting'
import { changedFields, isEqual } from '#core/value'
import { fetchSetting, saveSetting } from '@/marlo/service/profile-settings'
import { getStorageSync, setStorageSync } from '@/marlo/store/storage'

const key = 'tallora-period-settings'

/** On the device they count at once; the server has them among the user's other settings. */
export const usePeriodSettingsStore = defineStore('period-settings', () => {
  const kept = parseSettingsJson(getStorageSync(key))
  const settings = shallowRef(normalizePeriodSettings(kept))
  /** As the server has them: what differs was changed here, and is still to be sent. */
  let saved = normalizePeriodSettings(kept.isUnsent === true ? kept.saved : kept)

  function keep(next: PeriodSettings, onServer: PeriodSettings) {
    settings.value = next
    saved = onServer
    setStorageSync(key, JSON.stringify({ ...next, saved, isUnsent: !isEqual(next, saved) }))
  }

  /** What another device has changed meanwhile stays. */
  async function send() {
    let [sent, merged] = [settings.value, saved]
    const change = (current: Setting) => {
      sent = settings.value
      merged = { ...periodSettingsIn(current), ...changedFields(saved, sent) }
      return withPeriodSettings(current, merged)
    }
    const isSaved = await saveSetting(change, { isKept: true })
    // A field changed after `sent` was taken stays on top and unsent: sent as false and set to
    // true meanwhile, it is true here and false in `saved`.
    if (isSaved) keep({ ...merged, ...changedFields(sent, settings.value) }, merged)
    return isSaved
  }
  function save(change: Partial<PeriodSettings>) {
    keep({ ...settings.value, ...change }, saved)
    return send()
  }

  async function load() {
    if (!isEqual(settings.value, saved)) return void (await send())
    const shown = settings.value
    const setting = await fetchSetting()
    // `keep` puts a new object in place, so another one here means a change came during the
    // question, and the answer must not overwrite it.
    if (!setting || settings.value !== shown) return
    const told = periodSettingsIn(setting)
    keep(told, told)
  }

  return { settings, save, load }
})

export default usePeriodSettingsStore
