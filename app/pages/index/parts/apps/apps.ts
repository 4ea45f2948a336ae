import { type Component, computed, shallowRef } from 'vue'
import { complexityLevel, isOnboardingDone, type Onboarding } from '#core/onboarding'
import { fieldsOf, listOf, lookUp } from '#core/value'
import { type AppEntry, appEntries, appSettingsKey } from '@/marlo/config/entries'
import { router } from '@/marlo/router'
import { useOnboardingStore } from '@/marlo/store/onboarding'
import { getStorageSync, setStorageSync } from '@/marlo/store/storage'
import { onShow } from '@/phone/hooks'

export interface App extends AppEntry {
  /** It has a card of its own; the others are tiles behind those that have. */
  visible: boolean
}

/** They were hidden before they could be opened: what a device stored then was nobody's choice. */
const openedLater = new Set<unknown>(['timetable', 'habit', 'goal'])

/** How the user arranged his apps. The device keeps of each only its `id` and `visible`. */
export interface AppSettings {
  /** The arrows that change the order are on show. */
  dragSortEnabled: boolean
  /** Everything without a card waits behind one button. */
  isSimple: boolean
  apps: readonly App[]
}

/** Every app once: first those that were stored, in their order. */
export function normalizeAppSettings(stored: unknown): AppSettings {
  const { dragSortEnabled, isSimple, apps, allOpen } = fieldsOf(stored)
  const choices = new Map(
    listOf(apps)
      .map(fieldsOf)
      .map(({ id, visible }) => [id, visible]),
  )
  const known = [...choices.keys()].flatMap(id => appEntries.filter(app => app.id === id))
  return {
    dragSortEnabled: Boolean(dragSortEnabled),
    isSimple: Boolean(isSimple),
    apps: [...new Set([...known, ...appEntries])].map(app => {
      const choice = choices.get(app.id)
      const isChosen = typeof choice === 'boolean' && (allOpen === true || !openedLater.has(app.id))
      return { ...app, visible: isChosen ? choice : true }
    }),
  }
}

/** The apps of modules that have another name there. */
const appOf = { countdown: 'anniversary', schedule: 'timetable', account: 'accounting' }

/** What was chosen in the first-run guide, in the form in which it is stored; nothing where nothing was. */
export function chosenInGuide(guide: Onboarding) {
  const chosen = guide.selectedModules.map(code => lookUp(appOf, code) ?? code)
  if (guide.skipped || !isOnboardingDone(guide) || !chosen.length) return
  const others = appEntries.filter(({ id }) => !chosen.includes(id))
  const visible = guide.complexityLevel === complexityLevel.advanced
  return {
    allOpen: true,
    isSimple: guide.complexityLevel === complexityLevel.simple,
    apps: [...chosen.map(id => ({ id, visible: true })), ...others.map(({ id }) => ({ id, visible }))],
  }
}

export function useApps() {
  const stored = shallowRef(getStorageSync(appSettingsKey))
  onShow(() => {
    stored.value = getStorageSync(appSettingsKey) // another window may have changed it
  })
  const settings = computed(() => normalizeAppSettings(stored.value ?? chosenInGuide(useOnboardingStore().progress)))
  const shown = computed(() => settings.value.apps.filter(({ visible }) => visible))
  const hidden = computed(() => settings.value.apps.filter(({ visible }) => !visible))

  /** Stored first: what a full device refuses doesn't look done. */
  function change(part: Partial<AppSettings>) {
    const next = { ...settings.value, ...part, allOpen: true }
    const apps = next.apps.map(({ id, visible }) => ({ id, visible }))
    setStorageSync(appSettingsKey, { ...next, apps })
    stored.value = { ...next, apps }
  }
  const show = (id: string, visible: boolean) =>
    change({ apps: settings.value.apps.map(app => (app.id === id ? { ...app, visible } : app)) })
  /** The app at this place and the one above it trade places; nothing stands above the first or below the last. */
  function raise(place: number) {
    const apps = [...settings.value.apps]
    if (place <= 0 || place >= apps.length) return
    apps.splice(place - 1, 0, ...apps.splice(place, 1))
    change({ apps })
    console.info('[应用排序]', apps.map(({ id }) => id).join())
  }
  return { settings, shown, hidden, change, show, raise }
}

export const openApp = ({ route }: AppEntry) => router.go(route)

/** What apps tell of themselves: each feature's own folder holds its card, called by the app's id. */
const files = import.meta.glob<Component>('../../../**/parts/apps-tab/*.vue', { import: 'default' })
const cards = new Map(Object.entries(files).map(([file, load]) => [file.split('/').at(-1), load]))
export const loadCard = ({ id }: AppEntry) => cards.get(`${id}.vue`)?.()
