/*
 * Holds the dashboard display settings as reactive values and keeps them on the device. Stored
 * values are laid over the usual ones at the start; after that the setters go through `prefer`,
 * which changes the shared object and stores all of it.
 */
import { reactive, toRefs } from 'vue'
import { fieldsOf } from '#core/value'
import { storageAdapter } from './storage'

const key = 'tallora-dashboard-store'
const usual = {
  layoutMode: 'grid',
  gridColumns: 2,
  widgetSize: 'medium',
  autoRefresh: true,
  /** Minutes. */
  refreshInterval: 5,
  showWidgetTitles: true,
  enableAnimations: true,
  compactMode: false,
}
type Flag = 'autoRefresh' | 'showWidgetTitles' | 'enableAnimations' | 'compactMode'

const within = (least: number, most: number, value: number) => Math.min(most, Math.max(least, value))

/** How the device shows dashboards. */
export function dashboardPreferences() {
  const kept = Object.entries(fieldsOf(storageAdapter.getItem(key)))
  // Only names that `usual` knows count, and `false` is a choice while other empty values aren't:
  // a stored `gridColumns` of 0 gives 2 again, a stored `compactMode` of false stays.
  const isSet = ([name, value]: [string, unknown]) => name in usual && (value === false || Boolean(value))
  const preferences = reactive({ ...usual, ...Object.fromEntries(kept.filter(isSet)) })

  function prefer(changes: Partial<typeof usual>) {
    Object.assign(preferences, changes)
    storageAdapter.setItem(key, { ...preferences })
  }
  const toggle = (name: Flag) => () => prefer({ [name]: !preferences[name] })

  return {
    ...toRefs(preferences),
    setLayoutMode: (layoutMode: string) => prefer({ layoutMode }),
    // Held to the range, not refused: 0 becomes 1 and 7 becomes 4.
    setGridColumns: (columns: number) => prefer({ gridColumns: within(1, 4, columns) }),
    setWidgetSize: (widgetSize: string) => {
      if (['small', 'medium', 'large'].includes(widgetSize)) prefer({ widgetSize })
    },
    setRefreshInterval: (minutes: number) => prefer({ refreshInterval: within(1, 60, minutes) }),
    toggleAutoRefresh: toggle('autoRefresh'),
    toggleShowWidgetTitles: toggle('showWidgetTitles'),
    toggleAnimations: toggle('enableAnimations'),
    toggleCompactMode: toggle('compactMode'),
    resetSettings: () => prefer(usual),
  }
}
