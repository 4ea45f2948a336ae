// The user's dashboard as he arranges it; the server keeps it. Changes live here until they are saved.
import { shallowReactive } from 'vue'
import type { DashboardLayout, LayoutArea, LayoutWidgetEntry, LayoutWidgetInfo } from '#core/dashboardLayout'
import {
  defaultLayout,
  inOrder,
  layoutSummary,
  layoutWidgets,
  parseLayoutConfig,
  withWidget,
} from '#core/dashboardLayout'
import { isOk } from '#core/value'
import { CustomizationApi } from '@/marlo/api/tallora/customization'
import { userChanged } from '@/marlo/seams'
import { getStorageSync, setStorageSync } from '@/marlo/store/storage'

const api = CustomizationApi.dashboardLayout
const copyKey = 'tallora-dashboard-layout-cache'
function textOfLayout(layout: DashboardLayout) {
  const { main, aside } = parseLayoutConfig(layout)
  return JSON.stringify({ main, aside })
}

export class DashboardLayoutService {
  currentLayout: DashboardLayout | undefined
  /** As it was loaded or saved last. */
  private known: DashboardLayout | undefined
  /** Empty until `init`. */
  availableWidgets: readonly LayoutWidgetInfo[] = []

  readonly parseLayoutConfig = parseLayoutConfig
  readonly getDefaultLayout = defaultLayout

  init() {
    this.availableWidgets = layoutWidgets
  }
  getAvailableWidgets() {
    return this.availableWidgets
  }
  getWidgetById(id: string) {
    return this.availableWidgets.find(widget => widget.id === id)
  }
  getCurrentLayout() {
    return this.currentLayout ?? parseLayoutConfig(getStorageSync(copyKey))
  }
  getLayoutSummary() {
    return layoutSummary(this.getCurrentLayout())
  }

  /** Without an answer there is none: a layout that wasn't seen must not be saved over. */
  async loadLayout() {
    const reply = await api.get({ isKept: true, isUncovered: true })
    if (!isOk(reply)) return
    return this.keep(reply.data ? parseLayoutConfig(reply.data) : defaultLayout())
  }
  /** What was arranged here, over what another device has arranged since. */
  saveChanges() {
    return this.saveLayout(this.getCurrentLayout(), this.known)
  }
  async saveLayout(layout: DashboardLayout, before?: DashboardLayout) {
    const sent = { layoutName: 'default', widgetsConfig: textOfLayout(layout), isDefault: true }
    const reply = await api.save({ ...sent, ...(before && { before: { widgetsConfig: textOfLayout(before) } }) })
    if (!isOk(reply)) return { success: false, error: '保存失败' }
    this.keep(layout)
    return { success: true }
  }
  /** The device has a copy, for whoever looks without a network. */
  private keep(layout: DashboardLayout) {
    this.currentLayout = layout
    this.known = layout
    try {
      setStorageSync(copyKey, layout)
    } catch {} // a full device does without
    return layout
  }

  private change(area: LayoutArea, how: (entries: LayoutWidgetEntry[]) => LayoutWidgetEntry[]) {
    const layout = this.getCurrentLayout()
    this.currentLayout = { ...layout, [area]: how(layout[area]) }
    return this.currentLayout
  }
  addWidgetToArea(widgetId: string, area: LayoutArea = 'main') {
    return this.change(area, entries => withWidget(entries, { widgetId, visible: true }))
  }
  removeWidgetFromArea(widgetId: string, area: LayoutArea = 'main') {
    return this.change(area, entries => entries.filter(entry => entry.widgetId !== widgetId))
  }
  updateWidgetVisibility(widgetId: string, visible: boolean, area: LayoutArea = 'main') {
    return this.change(area, entries =>
      entries.map(entry => (entry.widgetId === widgetId ? { ...entry, visible } : entry)),
    )
  }
  /** In the order of the ids; what isn't named follows. */
  reorderWidgets(area: LayoutArea, ids: readonly string[]) {
    return this.change(area, entries => {
      const named = ids.flatMap((id, i) => {
        const entry = entries.find(({ widgetId }) => widgetId === id)
        return entry ? { ...entry, order: i + 1 } : []
      })
      return [...named, ...entries.filter(({ widgetId }) => !ids.includes(widgetId))]
    })
  }
  /** Trades places with the widget above (-1) or below it (1). */
  moveWidget(widgetId: string, by: 1 | -1, area: LayoutArea = 'main') {
    const ids = inOrder(this.getCurrentLayout()[area]).map(entry => entry.widgetId)
    const at = ids.indexOf(widgetId)
    if (at < 0 || !ids[at + by]) return this.getCurrentLayout()
    ids.splice(at, 1)
    ids.splice(at + by, 0, widgetId)
    return this.reorderWidgets(area, ids)
  }
  moveWidgetToArea(widgetId: string, from: LayoutArea, to: LayoutArea) {
    const entry = this.getCurrentLayout()[from].find(entry => entry.widgetId === widgetId)
    if (!entry) return this.getCurrentLayout()
    this.removeWidgetFromArea(widgetId, from)
    return this.change(to, entries => withWidget(entries, entry))
  }
  resetToDefault() {
    this.currentLayout = defaultLayout()
    return this.currentLayout
  }
}

/** Pages follow it. */
export const dashboardLayoutService = shallowReactive(new DashboardLayoutService())
userChanged.join(() => {
  dashboardLayoutService.currentLayout = undefined
})
