/*
 * Checks the planning page's data and its mounted view, with fetch replaced and a user signed in.
 * One test follows a plan that is gone from the server, the other holds an answer back to see the
 * page while it loads.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { giveToRequests } from '@/marlo/request/app'
import { useUserStore } from '@/marlo/store/user'
import { layers } from '@/phone/feedback'
import { newEntry, newPage, pageKey } from '@/phone/open-pages'
import { storage } from '@/phone/storage'
import Planning from '../../planning.vue'
import { usePlanning } from './planning'

vi.mock('@/marlo/helper/auth-guard', () => ({ requireLogin: async () => true }))

beforeEach(() => {
  // The session is set up anew for each test in storage, store and request layer, all for user 1.
  storage.set('token', 'mine')
  storage.set('user-id', 1)
  setActivePinia(createPinia())
  useUserStore().isLogin = true
  giveToRequests({ isSignedIn: () => true, user: () => 1 })
})

test('a plan that another device deleted says so when it is ticked, and goes', async () => {
  const plans = [{ id: 7, title: '写年终总结', planType: 1 }]
  // splice hands out the plan and empties the array, so the first list request finds plan 7 and
  // later ones find nothing. Other requests get the 410.
  vi.stubGlobal('fetch', async (url: string) =>
    Response.json(url.includes('list') ? { code: 0, data: plans.splice(0) } : { code: 410, msg: '这条规划已不存在' }),
  )
  const { load, toggle, store } = usePlanning()
  await load()
  const [plan] = store.value.list
  await toggle(plan!)
  expect(layers.toast?.text).toBe('这条规划已不存在')
  expect(store.value.list).toEqual([])
})

test('while the plans are on their way, nobody says that there are none', async () => {
  // Does nothing until the plan list is requested; from then on it releases that request.
  let answer = () => {}
  vi.stubGlobal('fetch', async (url: string) => {
    // Only the plan list waits; other requests are answered at once.
    if (url.includes('plan/list')) await new Promise<void>(resolve => (answer = resolve))
    return Response.json({ code: 0, data: [] })
  })
  const page = newPage(newEntry('/pages/index/planning'), Planning, { title: '', pullDownRefresh: false })
  page.shown = true
  const view = mount(Planning, { global: { provide: { [pageKey]: page }, stubs: { CustomTabBar: true } } })
  await flushPromises()
  expect(view.text()).not.toContain('暂无规划')
  answer()
  await vi.waitFor(() => expect(view.text()).toContain('暂无规划'))
})
