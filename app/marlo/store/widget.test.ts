/*
 * Checks that the settings of both stores outlive a restart and that unusable values don't get in.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { useDashboardStore } from './dashboard'
import { useWidgetStore } from './widget'

/**
 * A new Pinia forgets all state in memory, so what is found afterwards came from the device.
 */
const begin = () => setActivePinia(createPinia())

test('panels are switched on and off, and are there after a restart', () => {
  begin()
  const store = useWidgetStore()
  store.init()
  // The countdown is on at first: one toggle leaves three panels, the next brings it back as the
  // fourth.
  for (const expected of [3, 4]) {
    store.toggleWidget('countdown')
    expect(store.orderedWidgets).toHaveLength(expected)
  }
  // This id adds no panel: the list after the restart lacks it.
  store.enableWidget('mood-check-in')
  store.updateWidgetData('tasks', undefined)
  store.setRefreshInterval(90)
  expect([store.needsRefresh(), store.importConfig({ refreshInterval: 0, theme: 'dark' })]).toEqual([false, true])
  begin()
  const next = useWidgetStore()
  next.init()
  expect(next.orderedWidgets.map(({ id }) => id)).toEqual(['task-list', 'habit-tracker', 'quick-add', 'countdown'])
  expect(next.exportConfig()).toMatchObject({ refreshInterval: 60, theme: 'dark' })
})

test('how dashboards look is kept on the device', () => {
  begin()
  const store = useDashboardStore()
  // Neither 7 nor 'full' is taken; 4 and 'medium' are read back.
  store.setGridColumns(7)
  store.setWidgetSize('full')
  store.toggleAnimations()
  begin()
  expect(useDashboardStore()).toMatchObject({ gridColumns: 4, widgetSize: 'medium', enableAnimations: false })
})
