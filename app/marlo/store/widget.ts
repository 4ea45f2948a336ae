// No page shows this yet: how the device's small panels are set up, and the short lists that they show.
import { defineStore } from 'pinia'
import { computed, reactive, toRefs } from 'vue'
import { type Fields, isRecord, lookUp } from '#core/value'
import { storageAdapter } from './storage'

export const WidgetType = {
  TASK_LIST: 'task-list',
  HABIT_TRACKER: 'habit-tracker',
  COUNTDOWN: 'countdown',
  QUICK_ADD: 'quick-add',
  MOOD_CHECK_IN: 'mood-check-in',
} as const
export const WidgetSize = { SMALL: 'small', MEDIUM: 'medium', LARGE: 'large' } as const

/** A small panel, switched on or off. */
interface WidgetEntry {
  id: string
  type: (typeof WidgetType)[keyof typeof WidgetType]
  size: (typeof WidgetSize)[keyof typeof WidgetSize]
  enabled: boolean
}
const cacheKey = 'tallora-widget-cache'

/**
 * A function, so that each call hands out fresh lists and a reset can't share them with an earlier
 * state. Its keys also serve importConfig as the list of names that may be taken.
 */
const blankConfig = () => ({
  /** Those that are off stand here too. */
  enabledWidgets: [] as WidgetEntry[],
  widgetOrder: [] as string[],
  widgetConfig: {} as Record<string, Fields>,
  theme: 'auto',
  /** Minutes. */
  refreshInterval: 5,
})
const blank = () => ({
  ...blankConfig(),
  widgetData: { tasks: [], habits: [], countdowns: [], memos: [] } as Record<string, unknown[]>,
  /** ISO 8601 */
  lastRefresh: '',
})

/**
 * The type doubles as the id, so the first panels have ids such as 'task-list', and a second entry
 * made here for the same type would clash with the first.
 */
const entry = (type: WidgetEntry['type'], size: WidgetEntry['size']) => ({ id: type, type, size, enabled: true })
const firstWidgets = () => [
  entry(WidgetType.TASK_LIST, WidgetSize.MEDIUM),
  entry(WidgetType.HABIT_TRACKER, WidgetSize.SMALL),
  entry(WidgetType.COUNTDOWN, WidgetSize.SMALL),
  entry(WidgetType.QUICK_ADD, WidgetSize.SMALL),
]

export const useWidgetStore = defineStore('widget', () => {
  // Changes are assigned into this one object. The refs handed out below by toRefs point at it, so
  // putting another object in its place would cut them off.
  const state = reactive(blank())

  const updateCache = () => storageAdapter.setItem(cacheKey, { ...state })
  // Merges first and writes afterwards, so the cache gets the whole state with the changes already
  // in it.
  function change(changes: Partial<typeof state>) {
    Object.assign(state, changes)
    updateCache()
  }
  /** Takes what is set. */
  function take(from: unknown, fields: object) {
    // Anything that is no record leaves the state as it was, and the callers learn of it by
    // `false`.
    if (!isRecord(from)) return false
    // Only names found in `fields` are copied, and only where the value is truthy. An empty text
    // or a 0 leaves what stands in the state, while an empty list is truthy and does replace the
    // old one.
    Object.assign(
      state,
      Object.fromEntries(Object.keys(fields).flatMap(name => (from[name] ? [[name, from[name]]] : []))),
    )
    return true
  }
  // With the keys of blank() the lists and the time of the last refresh come back too, not just
  // the set-up.
  const loadFromCache = () => take(storageAdapter.getItem(cacheKey), blank())
  // Takes the keys of blankConfig() alone: the `version` that exportConfig adds, the lists in
  // widgetData and lastRefresh are passed over. The cache is written only when something could be
  // read.
  function importConfig(config: unknown) {
    const isTaken = take(config, blankConfig())
    if (isTaken) updateCache()
    return isTaken
  }

  const getWidgetById = (id: string) => state.enabledWidgets.find(widget => widget.id === id)
  const isWidgetEnabled = (id: string) => getWidgetById(id)?.enabled ?? false
  // Switching off takes the id out of the order but keeps the entry, so that it can be switched on
  // again. From the order task-list, habit-tracker, countdown, switching habit-tracker off and on
  // gives task-list, countdown, habit-tracker. An unknown id changes and writes nothing.
  function turn(id: string, enabled: boolean) {
    if (!getWidgetById(id)) return
    const others = state.widgetOrder.filter(other => other !== id)
    // The id was in the order if leaving it out made the list shorter. Switching on a panel that
    // already has a place then keeps that place.
    const isPlaced = others.length < state.widgetOrder.length
    change({
      enabledWidgets: state.enabledWidgets.map(widget => (widget.id === id ? { ...widget, enabled } : widget)),
      widgetOrder: enabled ? (isPlaced ? state.widgetOrder : [...others, id]) : others,
    })
  }
  const setDefaultWidgets = () =>
    change({ enabledWidgets: firstWidgets(), widgetOrder: firstWidgets().map(({ id }) => id) })
  const getWidgetData = (name: string) => lookUp(state.widgetData, name) ?? []
  const now = () => new Date().toISOString()

  return {
    ...toRefs(state),
    orderedWidgets: computed(() => state.widgetOrder.flatMap(id => getWidgetById(id) ?? [])),
    getWidgetById,
    isWidgetEnabled,
    getWidgetData,
    taskListWidget: computed(() => getWidgetData('tasks').slice(0, 5)),
    habitListWidget: computed(() => getWidgetData('habits').slice(0, 5)),
    nextCountdownWidget: computed(() => getWidgetData('countdowns')[0]),
    // A plain function, since the clock is not reactive and a computed value would go stale. With
    // an interval of 5 the answer turns true 300,000 ms after the last refresh, and it is true
    // when there was none.
    needsRefresh: () =>
      !state.lastRefresh || Date.now() - Date.parse(state.lastRefresh) >= state.refreshInterval * 60_000,
    // The cache must be read first: the first panels are set only if no entry came out of it, and
    // setting them overwrites the cache.
    init() {
      loadFromCache()
      if (!state.enabledWidgets.length) setDefaultWidgets()
    },
    setDefaultWidgets,
    enableWidget: (id: string) => turn(id, true),
    disableWidget: (id: string) => turn(id, false),
    toggleWidget: (id: string) => turn(id, !isWidgetEnabled(id)),
    updateWidgetOrder: (widgetOrder: string[]) => change({ widgetOrder }),
    // Merges on two levels: other panels keep their settings, and this one keeps those that
    // `config` doesn't name.
    updateWidgetConfig: (id: string, config: Fields) =>
      change({ widgetConfig: { ...state.widgetConfig, [id]: { ...state.widgetConfig[id], ...config } } }),
    // Anything but an array is stored as an empty list. The one time stamp serves the lists
    // together, so filling one puts off needsRefresh for the others too.
    updateWidgetData: (name: string, list: unknown) =>
      change({
        widgetData: { ...state.widgetData, [name]: Array.isArray(list) ? list : [] },
        lastRefresh: now(),
      }),
    setTheme: (theme: string) => change({ theme }),
    // Held between 1 and 60 minutes: 0 becomes 1, and 90 becomes 60.
    setRefreshInterval: (minutes: number) => change({ refreshInterval: Math.min(60, Math.max(1, minutes)) }),
    refreshWidgetData() {
      state.lastRefresh = now()
      return true
    },
    loadFromCache,
    updateCache,
    // The blank state goes into the cache as well. No panels are left until init or
    // setDefaultWidgets sets them again.
    resetState: () => change(blank()),
    exportConfig() {
      const { enabledWidgets, widgetOrder, widgetConfig, theme, refreshInterval } = state
      return { enabledWidgets, widgetOrder, widgetConfig, theme, refreshInterval, version: '1.0.0' }
    },
    importConfig,
  }
})

export default useWidgetStore
