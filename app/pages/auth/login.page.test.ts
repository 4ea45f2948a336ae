/*
 * Mounts the login page with the device's services, navigation and feedback replaced by mocks, and
 * taps through its ways of signing in. The mocks decide how each way ends; the toasts, the page's
 * text and the call of back show what the page made of it.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { newEntry, newPage, pageKey } from '@/phone/open-pages'
import Login from './login.vue'

/**
 * vi.mock is moved above the imports, so the mocks that its factories hand out must be hoisted as
 * well.
 */
const outside = vi.hoisted(() => ({ prepareOneTap: vi.fn(), signInByOneTap: vi.fn(), signInByWechat: vi.fn() }))
const nav = vi.hoisted(() => ({ pages: vi.fn(), back: vi.fn(), switchTab: vi.fn(), push: vi.fn(), relaunch: vi.fn() }))
const feedback = vi.hoisted(() => ({ toast: vi.fn(), dialog: vi.fn(), loading: { show: vi.fn(), hide: vi.fn() } }))
vi.mock('./parts/outside', () => outside)
vi.mock('@/phone/nav', () => nav)
vi.mock('@/phone/feedback', () => feedback)
vi.mock('@/phone/providers', () => ({ loginProviders: async () => ['wechat', 'univerify'] }))

const login = { route: 'pages/auth/login' }
beforeEach(() => {
  vi.resetAllMocks()
  vi.stubGlobal('fetch', async () => Response.json({ code: 0, data: {} }))
})

async function open() {
  // No page stack runs here: the test makes the page, marks it as shown and provides it under
  // pageKey itself.
  const page = newPage(newEntry('/pages/auth/login'), Login, { title: '', pullDownRefresh: false })
  page.shown = true
  const view = mount(Login, { global: { plugins: [createPinia()], provide: { [pageKey]: page } } })
  await flushPromises()
  const tap = async (text: string) => {
    await view
      .findAll('button')
      .find(button => button.text().endsWith(text))
      ?.trigger('click')
    // What a tap imports on demand has to arrive before the promises that wait for it can be
    // flushed.
    await vi.dynamicImportSettled()
    await flushPromises()
  }
  return { view, tap }
}

test('a device with services of its own offers them, under the same rules as the forms', async () => {
  nav.pages.mockReturnValue([{ route: 'pages/memo/list' }, login])
  nav.back.mockResolvedValue(undefined)
  outside.prepareOneTap.mockResolvedValue(true)
  // An empty text is an end without words: the page offers the code form and shows no toast.
  outside.signInByOneTap.mockResolvedValue('')
  outside.signInByWechat
    .mockResolvedValueOnce('用户取消')
    .mockResolvedValue({ accessToken: 'a', expiresTime: 1, userId: 1 })
  const { view, tap } = await open()

  // Without the tick the tap goes no further than the toast: the first prepared answer, 用户取消, is
  // still there for the later tap.
  await tap('微信登录')
  expect(feedback.toast).toHaveBeenLastCalledWith('请先阅读并同意用户协议和隐私政策')
  await view.get('input[type=checkbox]').setValue(true)

  await tap('本机号码一键登录')
  expect(view.text()).toContain('授权后自动识别本机号')
  await tap('本机号码一键登录')
  expect(view.text()).toContain('验证码登录')

  await tap('微信登录')
  expect(feedback.toast).toHaveBeenLastCalledWith('用户取消')
  await tap('微信登录')
  await vi.waitFor(() => expect(nav.back).toHaveBeenCalledOnce(), 30_000)
  // The missing consent and the cancelled WeChat sign-in make two; neither one tap nor the success
  // adds another.
  expect(feedback.toast).toHaveBeenCalledTimes(2)
})
