import { defineStore } from 'pinia'
import { shallowRef } from 'vue'
import type { PeriodSettings } from '#core/period-settings'
import { normalizePeriodSettings, periodSettingsIn, withPeriodSettings } from '#core/period-settings'
import { parseSettingsJson } from '#core/setting'
import { fetchSetting, saveSetting } from '@/marlo/service/profile-settings'
import { getStorageSync, setStorageSync } from '@/marlo/store/storage'

const key = 'tallora-period-settings'

/** On the device they count at once; the server has them among the user's other settings. */
export const usePeriodSettingsStore = defineStore('period-settings', () => {
  const kept = parseSettingsJson(getStorageSync(key))
  const settings = shallowRef(normalizePeriodSettings(kept))
  /** The server hasn't got the last change. */
  let isUnsent = kept.isUnsent === true

  function keep(next: PeriodSettings, unsent: boolean) {
    settings.value = next
    isUnsent = unsent
    setStorageSync(key, JSON.stringify({ ...next, isUnsent: unsent }))
  }

  async function send() {
    const sent = settings.value
    const isSaved = await saveSetting(current => withPeriodSettings(current, sent))
    if (isSaved && settings.value === sent) keep(sent, false)
    return isSaved
  }
  function save(change: Partial<PeriodSettings>) {
    keep({ ...settings.value, ...change }, true)
    return send()
  }

  async function load() {
    if (isUnsent) return void (await send())
    const shown = settings.value
    const saved = await fetchSetting()
    if (saved && settings.value === shown) keep(periodSettingsIn(saved), false)
  }

  return { settings, save, load }
})

export default usePeriodSettingsStore
