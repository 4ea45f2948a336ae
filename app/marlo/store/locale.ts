// No page shows this yet, and nothing follows it: the language that the user would like.
import { defineStore } from 'pinia'
import { deviceInfo } from '@/phone/device'
import { getStorageSync, setStorageSync } from './storage'

/**
 * Only these codes get past `setLocale`; the device's language reaches the store through `codes`
 * instead.
 */
const localeMap = [
  { lang: 'zh-CN', name: '简体中文' },
  { lang: 'en', name: 'English' },
  { lang: 'ja', name: '日本語' },
  { lang: 'ko', name: '한국어' },
]
const codes: Record<string, string> = { zh: 'zh-CN', en: 'en', ja: 'ja', ko: 'ko' }

/**
 * An earlier choice wins, else the first part of the device's language is looked up: 'en-US' gives
 * 'en', and 'fr-FR', which has no entry, gives 'zh-CN'.
 */
function firstLanguage() {
  const chosen = getStorageSync('locale-lang')
  if (typeof chosen === 'string' && chosen) return chosen
  const lang = codes[deviceInfo().language.split('-')[0] ?? ''] ?? 'zh-CN'
  // Kept at once, so a later change of the device's language no longer alters it.
  setStorageSync('locale-lang', lang)
  return lang
}

export const useLocaleStore = defineStore('locale', {
  state: () => ({ currentLocale: { lang: firstLanguage() }, localeMap }),
  getters: {
    getCurrentLocale: state => state.currentLocale,
    getLocaleMap: state => state.localeMap,
  },
  actions: {
    setLocale(code: string) {
      // An unknown code changes neither the store nor the device.
      if (!localeMap.some(({ lang }) => lang === code)) return
      this.currentLocale.lang = code
      setStorageSync('locale-lang', code)
    },
    resetToDefault() {
      this.setLocale('zh-CN')
    },
  },
})

export default useLocaleStore
