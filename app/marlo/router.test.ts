/*
 * Checks which navigation call a target ends in, and with what address, by putting spies in place
 * of the whole navigation module. Targets go through the real `router`, so encoding, the choice of
 * tabs and the stores take part. The spies and stores are renewed before each test.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { useAppStore } from '@/marlo/store/app'
import { useModalStore } from '@/marlo/store/modal'
import { queryOf } from '@/phone/open-pages'
import { router } from './router'

const nav = vi.hoisted(() => ({ push: vi.fn(), redirect: vi.fn(), switchTab: vi.fn(), back: vi.fn(), pages: vi.fn() }))
vi.mock('@/phone/nav', () => nav)

beforeEach(() => {
  setActivePinia(createPinia())
  // The spies must return promises, because `start` calls `catch` on what a move returns.
  for (const move of Object.values(nav)) move.mockReset().mockResolvedValue(undefined)
})

/**
 * The moves are functions, so they run only after the spies are reset. In the record case `{ id: 6
 * }` is dropped, as `resolve` uses only the record's own params.
 */
const moves: [string, () => void, string, string][] = [
  ['a page', () => router.go('/pages/memo/list'), 'push', '/pages/memo/list'],
  [
    'a page with a query of its own and another',
    () => router.go('/pages/memo/detail?id=5', { from: '搜索 & 更多' }),
    'push',
    '/pages/memo/detail?id=5&from=%E6%90%9C%E7%B4%A2%20%26%20%E6%9B%B4%E5%A4%9A',
  ],
  [
    'a record, whose own values alone count',
    () => router.go({ url: '/pages/memo/detail', params: { id: 5 } }, { id: 6 }),
    'push',
    '/pages/memo/detail?id=5',
  ],
  [
    'in place of the present page',
    () => router.redirect('/pages/goods/list', { id: 1 }),
    'redirect',
    '/pages/goods/list?id=1',
  ],
  ['a tab, without its query', () => router.go('/pages/index/apps?id=5'), 'switchTab', '/pages/index/apps'],
  ['a tab, in place of the present page', () => router.redirect('/pages/index/apps'), 'switchTab', '/pages/index/apps'],
]
test.each(moves)('goes to %s', (_, go, move, address) => {
  go()
  // Gathers the calls of all spies, so a second move besides the expected one would fail as well.
  expect(Object.entries(nav).flatMap(([name, { mock }]) => mock.calls.map(values => [name, ...values]))).toEqual([
    [move, address],
  ])
})

test('a web link reaches the page for web links unchanged', () => {
  // Holds a query, escapes and a fragment of its own. It has to travel as one encoded value: its
  // `%20` becomes `%2520`, and a single decoding gives back the link.
  const link = 'https://example.com/a%20b?x=1&y=100%25&z=中文#top'
  router.go(link)
  const address = String(nav.push.mock.lastCall?.[0])
  expect(address).toMatch(/^\/pages\/public\/webview\?/)
  expect(queryOf(address)).toEqual({ url: link })
})

test('what a tab is called with waits for it in the app store', () => {
  // `100%` is no valid escape, so `decode` keeps the text as it is; `empty` has no equals sign and
  // becomes an empty string.
  router.go('/pages/index/apps?id=5&word=%E5%92%96%E5%95%A1&rate=100%&empty')
  expect(useAppStore().paramsForTabbar).toEqual({ id: '5', word: '咖啡', rate: '100%', empty: '' })
})

test('actions open popups; an unknown one does nothing', () => {
  router.go('action:launchRocket')
  expect(useModalStore().share).toBe(false)
  router.go('action:showShareModal')
  expect(useModalStore().share).toBe(true)
  expect(nav.push).not.toHaveBeenCalled()
})

test('nobody hears of a move that fails', async () => {
  // `go` and `back` return nothing to wait for, so a rejection has to be caught inside `start`.
  nav.push.mockRejectedValue(new Error('unknown page'))
  nav.back.mockRejectedValue(new Error('no earlier page'))
  router.go('/pages/todo/history')
  router.back()
  await new Promise(setImmediate) // an unhandled rejection would fail the run
})
