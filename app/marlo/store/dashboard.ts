/*
 * Joins dashboards kept as offline records with the device's display settings in one store. A
 * template becomes an ordinary new dashboard, and widget edits run through `changeWidgets`, which
 * saves the whole widget list of the current dashboard. So a dashboard must have been opened
 * before its widgets can be changed.
 */
import { defineStore } from 'pinia'
import {
  buildDashboardPayload,
  type ChartWidgetDef,
  type CustomDashboard,
  type DashboardWidget,
  findTemplate,
  normalizeDashboard,
  placed,
  widgetsOf,
  withWidget,
} from '#core/dashboard'
import { DashboardTemplateApi } from '@/marlo/api/tallora/dashboard-template'
import { offlineRecords } from '@/marlo/offline/records'
import { dashboardPreferences } from './dashboard-preferences'

export const useDashboardStore = defineStore('dashboard', () => {
  const dashboards = offlineRecords<CustomDashboard>({
    dataType: 'dashboard',
    calls: DashboardTemplateApi,
    payload: buildDashboardPayload,
    normalize: normalizeDashboard,
  })

  /** Makes an ordinary dashboard of it. */
  async function applyTemplate(templateId: string, name: string) {
    const template = findTemplate(templateId)
    // An unknown template gives null and creates nothing.
    return template ? dashboards.create({ name, templateId, widgets: widgetsOf(template) }) : null
  }

  /** Of the dashboard that was opened last. */
  async function changeWidgets(change: (widgets: readonly DashboardWidget[]) => readonly DashboardWidget[]) {
    const { id, widgets } = dashboards.current.value ?? {}
    if (id === undefined || !widgets) return null
    // `placed` goes over the result of each edit, so adding, removing and moving are saved in the
    // same way.
    return dashboards.update({ id, widgets: placed(change(widgets)) })
  }

  return {
    ...dashboards,
    applyTemplate,
    addWidget: (added: ChartWidgetDef) => changeWidgets(widgets => withWidget(widgets, added)),
    updateWidget: (id: string, changes: Partial<DashboardWidget>) =>
      changeWidgets(widgets => widgets.map(widget => (widget.id === id ? { ...widget, ...changes } : widget))),
    removeWidget: (id: string) => changeWidgets(widgets => widgets.filter(widget => widget.id !== id)),
    // The given list replaces the present one whole, so a widget left out of it is gone.
    updateWidgetPositions: (widgets: readonly DashboardWidget[]) => changeWidgets(() => widgets),
    ...dashboardPreferences(),
  }
})

export default useDashboardStore
