/*
 * Runs the shared dashboard layout service against a mocked `request`, so that loading, arranging
 * and saving go through the service's own code and the API object without a server. `serve` sets
 * the answer for the calls that follow, and `ids` reduces a layout to its widget ids, main area
 * first.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { DashboardLayout } from '#core/dashboardLayout'
import { request } from '@/marlo/request'
import { userChanged } from '@/marlo/seams'
import { removeStorageSync } from '@/marlo/store/storage'
import { dashboardLayoutService as service } from './dashboard-layout'

vi.mock('@/marlo/request', () => ({ request: vi.fn() }))
const serve = (data: unknown) => vi.mocked(request).mockResolvedValue({ code: 0, msg: '', data })
const ids = ({ main, aside }: DashboardLayout) => [main, aside].map(area => area.map(({ widgetId }) => widgetId))

// Both steps are needed: with no current layout the service falls back to the stored copy, so
// either one left over would carry a test's layout into the next.
beforeEach(() => {
  removeStorageSync('tallora-dashboard-layout-cache')
  userChanged.run()
})

// An area stored as empty stays empty, while one that is absent gets its default widgets.
test.each([
  [
    'none',
    null,
    [
      ['todo', 'schedule', 'goal'],
      ['countdown', 'memo', 'stats'],
    ],
  ],
  ['a text', '{"main":[]}', [[], ['countdown', 'memo', 'stats']]],
  ['a record with a text', { widgetsConfig: '{"main":[{"widgetId":"memo"}],"aside":[]}' }, [['memo'], []]],
])('a stored layout: %s', async (_, stored, layout) => {
  serve(stored)
  expect(ids((await service.loadLayout())!)).toEqual(layout)
})

test('widgets are taken out, put back, raised and moved; what is saved is one text', async () => {
  service.removeWidgetFromArea('goal')
  expect(service.addWidgetToArea('goal').main.at(-1)).toEqual({ widgetId: 'goal', order: 3, visible: true })
  service.moveWidget('goal', -1)
  expect(ids(service.moveWidget('todo', -1))[0]).toEqual(['todo', 'goal', 'schedule'])
  service.updateWidgetVisibility('memo', false, 'aside')
  // The entry itself moves, so `memo` stays hidden; adding it anew would make it visible.
  const layout = service.moveWidgetToArea('memo', 'aside', 'main')
  expect(layout.main.at(-1)).toEqual({ widgetId: 'memo', order: 4, visible: false })
  expect(service.getLayoutSummary()).toEqual({ total: 6, main: 4, aside: 2, visible: 5 })
  serve(true)
  expect(await service.saveLayout(layout)).toEqual({ success: true })
  const data = { layoutName: 'default', widgetsConfig: JSON.stringify(layout), isDefault: true }
  expect(vi.mocked(request).mock.lastCall?.[0]).toMatchObject({ method: 'PUT', data })
})

test('what was arranged is sent with what stood there before: another device may have arranged the rest', async () => {
  serve('{"main":[{"widgetId":"memo","order":1}],"aside":[]}')
  const before = { widgetsConfig: JSON.stringify(await service.loadLayout()) }
  service.updateWidgetVisibility('memo', false)
  await service.saveChanges()
  // Saving keeps the layout it sent as the current one, so this can be read afterwards.
  const data = { widgetsConfig: JSON.stringify(service.currentLayout), before }
  expect(vi.mocked(request).mock.lastCall?.[0]).toMatchObject({ data })
})

test('a layout that could not be had is not taken for the default one', async () => {
  // `false` is no answer at all, unlike a successful one with null data, which gives the default
  // layout.
  vi.mocked(request).mockResolvedValue(false)
  expect([await service.loadLayout(), service.currentLayout]).toEqual([undefined, undefined])
})
