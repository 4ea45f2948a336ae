/*
 * Holds the table of title keys against the registered routes, then follows a title through its
 * sources, with the page stack and the window's title mocked.
 */
import { expect, test, vi } from 'vitest'
import { routes } from '@/marlo/config/routes'
import { getPageTitle, routeTitleKeys, setTitleForRoute } from './navigation'

/**
 * Hoisted, since vi.mock is moved above the imports and its factory needs this object.
 */
const nav = vi.hoisted(() => ({ pages: vi.fn(), setTitle: vi.fn() }))
vi.mock('@/phone/nav', () => nav)

test('titles are named for pages that exist', () => {
  const registered = new Set(routes.map(({ meta }) => meta.route))
  // The one key whose route is not registered.
  expect(Object.keys(routeTitleKeys).filter(route => !registered.has(route))).toEqual(['pages/api/test'])
})

test('a title comes from the translations, else from the page on top, else it is the key', () => {
  const english = { t: (key: string, fallback: string) => (key === 'pages.memoList' ? 'Memos' : fallback) }
  nav.pages.mockReturnValue([{ route: 'pages/index/schedule', title: '日程' }])
  expect(getPageTitle('pages/memo/list', english)).toBe('Memos')
  expect(getPageTitle('pages/memo/list')).toBe('日程')
  nav.pages.mockReturnValue([])
  expect(getPageTitle('pages/memo/list')).toBe('pages.memoList')
  // The leading slash misses the table.
  expect(getPageTitle('/pages/memo/list')).toBe('')

  setTitleForRoute('pages/memo/edit', english) // not translated: the title stays
  setTitleForRoute('pages/memo/list', english)
  // One call for two: the empty translation never reached setTitle.
  expect(nav.setTitle.mock.calls).toEqual([['Memos']])
})
