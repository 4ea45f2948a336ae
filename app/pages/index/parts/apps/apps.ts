import { computed, shallowRef } from 'vue'
import { fieldsOf, listOf } from '#core/value'
import { type AppEntry, appEntries } from '@/marlo/config/entries'
import { router } from '@/marlo/router'
import { getStorageSync, setStorageSync } from '@/marlo/store/storage'
import { toast } from '@/phone/feedback'
import { onShow } from '@/phone/hooks'

const storageKey = 'tallora-app-settings-v2'
/** So many apps can be shown, and so many tiles the grid has. */
const limit = 10

export interface App extends AppEntry {
  visible: boolean
  comingSoon: boolean
}

const announced: AppEntry = {
  id: 'travel',
  name: '旅行',
  emoji: '😊',
  icon: '',
  uniIcon: 'map',
  color: '#f97316',
  gradient: '#fff1f2',
  glow: 'none',
  route: '',
}
const allApps: readonly App[] = [
  ...appEntries.map(entry => ({ ...entry, visible: true, comingSoon: false })),
  { ...announced, visible: false, comingSoon: true },
]
/** They were hidden before they could be opened: what a device stored then was nobody's choice. */
const openedLater = new Set<unknown>(['timetable', 'habit', 'budget', 'goal'])

/** How the user arranged his apps. The device keeps of each only its `id` and `visible`. */
export interface AppSettings {
  /** The arrows that change the order are on show. */
  dragSortEnabled: boolean
  apps: readonly App[]
}

/** Every app once: first those that were stored, in their order. */
export function normalizeAppSettings(stored: unknown): AppSettings {
  const { dragSortEnabled, apps, allOpen } = fieldsOf(stored)
  const choices = new Map(
    listOf(apps)
      .map(fieldsOf)
      .map(({ id, visible }) => [id, visible]),
  )
  const known = [...choices.keys()].flatMap(id => allApps.filter(app => app.id === id))
  return {
    dragSortEnabled: Boolean(dragSortEnabled),
    apps: [...new Set([...known, ...allApps])].map(app => {
      const choice = choices.get(app.id)
      const isChosen = typeof choice === 'boolean' && (allOpen === true || !openedLater.has(app.id))
      return isChosen ? { ...app, visible: choice } : app
    }),
  }
}

export function useApps() {
  const stored = () => normalizeAppSettings(getStorageSync(storageKey))
  const settings = shallowRef(stored())
  onShow(() => {
    settings.value = stored() // another window may have changed it
  })
  const shown = computed(() => settings.value.apps.filter(({ visible }) => visible))
  const hidden = computed(() => settings.value.apps.filter(({ visible }) => !visible))
  const tiles = computed(() => [...shown.value, ...hidden.value].slice(0, limit))

  /** Stored first: what a full device refuses doesn't look done. */
  function change(part: Partial<AppSettings>) {
    const next = { ...settings.value, ...part }
    const apps = next.apps.map(({ id, visible }) => ({ id, visible }))
    setStorageSync(storageKey, { ...next, apps, allOpen: true })
    settings.value = next
  }
  const sort = (dragSortEnabled: boolean) => change({ dragSortEnabled })
  function show(id: string, visible: boolean) {
    if (visible && shown.value.length >= limit) return toast('最多显示 10 个应用')
    change({ apps: settings.value.apps.map(app => (app.id === id ? { ...app, visible } : app)) })
  }
  /** The app at this place and the one above it trade places; nothing stands above the first or below the last. */
  function raise(place: number) {
    const apps = [...settings.value.apps]
    if (place <= 0 || place >= apps.length) return
    apps.splice(place - 1, 0, ...apps.splice(place, 1))
    change({ apps })
    console.info('[应用排序]', apps.map(({ id }) => id).join())
  }
  return { settings, shown, tiles, sort, show, raise }
}

export const openApp = ({ route }: App) => router.go(route)
