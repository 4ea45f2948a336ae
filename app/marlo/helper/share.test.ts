/*
 * Checks the codes of shared links both ways: what `getShareInfo` puts together, `decryptSpm`
 * takes apart again. Only the router and the server call are mocks, so the tests see which page
 * opens, who is kept as the sharer and how often the server is told.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { useAppStore } from '@/marlo/store/app'
import { getStorageSync } from '@/marlo/store/storage'
import { useUserStore } from '@/marlo/store/user'
import { keepFromLink } from './link'
import { shareHelper, sharePages } from './share'

const { go, bind } = vi.hoisted(() => ({ go: vi.fn(), bind: vi.fn() }))
vi.mock('@/marlo/router', () => ({ router: { go } }))
vi.mock('@/marlo/api/trade/brokerage', () => ({ BrokerageApi: { bindBrokerageUser: bind } }))

beforeEach(() => {
  setActivePinia(createPinia())
  vi.resetAllMocks()
  // The reset also takes away what the mock answers, so this has to come after it.
  bind.mockResolvedValue({ code: 0 })
  useAppStore().platform.share.linkAddress = 'https://app.example'
  useAppStore().platform.share.methods = ['forward', 'link']
})

test('a shared link opens what was shared, and its code tells who shared it', () => {
  useUserStore().userInfo.id = 42
  // The code becomes 42.2.7.4.3: sharer, page and record, then App and link by their places in the
  // lists, counted from 1.
  const info = shareHelper.getShareInfo({ title: '手冲壶', params: { page: sharePages.goods, query: 7 } })
  expect(info).toMatchObject({
    title: '手冲壶',
    path: '/pages/goods/index?id=7',
    link: `https://app.example/#/pages/goods/index?id=7&spm=${info.query}`,
    forward: { path: `/pages/goods/index?id=7&spm=${info.query}` },
    poster: { type: 'user' },
  })
  // Only for a signed-in user does `decryptSpm` tell the server at once; otherwise it just keeps
  // the sharer.
  useUserStore().isLogin = true
  expect(shareHelper.decryptSpm(info.query)).toMatchObject({
    shareId: '42',
    page: '/pages/goods/index',
    query: { id: '7' },
    platform: 'App',
  })
  expect(go.mock.calls).toEqual([['/pages/goods/index', { id: '7' }]])
  expect([getStorageSync('shareId'), bind.mock.calls.length]).toEqual(['42', 1])
})

test('who shared a link is told to the server until it has answered', async () => {
  keepFromLink('shareId', '42')
  bind.mockResolvedValueOnce(false).mockResolvedValueOnce({ code: 401 })
  // `false` and the 401 leave the id waiting, the third call is answered with code 0, and the
  // fourth finds nothing to send.
  for (const _ of [1, 2, 3, 4]) await shareHelper.bindBrokerageUser()
  expect(bind.mock.calls.map(([{ bindUserId }]) => bindUserId)).toEqual(['42', '42', '42'])
})

test.each([
  ['the home page', '0.1..4.3', { page: '/pages/index/index', query: {}, platform: 'App', from: 'link' }],
  ['an unknown page', '0.99.5.4.1', { page: '', query: {}, from: 'forward' }],
  ['a word that every object knows', '0.constructor.5', { page: '', query: {} }],
  ['a short code', '', { shareId: '', page: '', query: {}, platform: '', from: '' }],
])('a code with %s opens nothing', (_, code, expected) => {
  // The sharer is 0 or empty in these codes, so nobody is kept or bound, and without a page that
  // shows a record the router isn't called.
  expect(shareHelper.decryptSpm(code)).toMatchObject(expected)
  expect([go.mock.calls.length, bind.mock.calls.length]).toEqual([0, 0])
})
