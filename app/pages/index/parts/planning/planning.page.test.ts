import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { giveToRequests } from '@/marlo/request/app'
import { useUserStore } from '@/marlo/store/user'
import { layers } from '@/phone/feedback'
import { newEntry, newPage, pageKey } from '@/phone/open-pages'
import Planning from '../../planning.vue'
import { usePlanning } from './planning'

vi.mock('@/marlo/helper/auth-guard', () => ({ requireLogin: async () => true }))

beforeEach(() => {
  setActivePinia(createPinia())
  useUserStore().isLogin = true
  giveToRequests({ isSignedIn: () => true })
})

test('a plan that another device deleted says so when it is ticked, and goes', async () => {
  let plans = [{ id: 7, title: '写年终总结', planType: 1 }]
  vi.stubGlobal('fetch', async (url: string) =>
    Response.json(url.includes('list') ? { code: 0, data: plans } : { code: 410, msg: '这条规划已不存在' }),
  )
  const { load, toggle, store } = usePlanning()
  await load()
  const [plan] = store.value.planList
  plans = []
  await toggle(plan!)
  expect(layers.toast?.text).toBe('这条规划已不存在')
  await vi.waitFor(() => expect(store.value.planList).toEqual([]))
})

test('while the plans of another kind are on their way, nobody says that there are none', async () => {
  let answer = () => {}
  vi.stubGlobal('fetch', async (url: string) => {
    if (url.includes('planType=2')) await new Promise<void>(resolve => (answer = resolve))
    return Response.json({ code: 0, data: [] })
  })
  const page = newPage(newEntry('/pages/index/planning'), Planning, { title: '', pullDownRefresh: false })
  page.shown = true
  const view = mount(Planning, { global: { provide: { [pageKey]: page }, stubs: { CustomTabBar: true } } })
  await vi.waitFor(() => expect(view.text()).toContain('暂无规划'))
  await view.findAll('[role=tab]')[1]!.trigger('click')
  await flushPromises()
  expect(view.text()).not.toContain('暂无规划')
  answer()
  await vi.waitFor(() => expect(view.text()).toContain('暂无规划'))
})
