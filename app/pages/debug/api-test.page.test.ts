/*
 * Checks the API test page through its buttons: the message it shows, the log of calls and the
 * test login. The request function is mocked, so each test decides how the server answers. A fresh
 * store and a reset mock before each test keep the sign-in and the call counts apart.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { useUserStore } from '@/marlo/store/user'
import ApiTools from './api-test.vue'

const request = vi.hoisted(() => vi.fn())
vi.mock('@/marlo/request', () => ({ request }))

function open() {
  const stubs = { MLayout: { template: '<div><slot /></div>' } }
  // The page is attached to the document because the dialog is looked up there and its visibility
  // is checked.
  const view = mount(ApiTools, { attachTo: document.body, global: { stubs } })
  async function press(name: string) {
    await view
      .findAll('button')
      .find(button => button.text() === name)
      ?.trigger('click')
    await flushPromises()
  }
  return { view, press, result: () => view.find('[role=status]').text(), calls: () => view.findAll('li') }
}

beforeEach(() => {
  request.mockReset()
  setActivePinia(createPinia())
})

test.each([
  ['a success', { code: 0 }, '✅ 公开 API 调用成功！后端连接正常。', '0'],
  ['a refusal', { code: 500, msg: '维护中' }, '❌ 公开 API 调用失败：维护中', '500'],
  ['no answer', false, '❌ 公开 API 调用失败：服务器没有应答', '无应答'],
  ['a fault', new Error('坏了'), '❌ 公开 API 调用异常：坏了', 'ERROR'],
])('a test call tells and logs %s', async (_, reply, text, status) => {
  // A fault rejects the promise, while false is a resolved reply without an answer; the page words
  // the two differently.
  if (reply instanceof Error) request.mockRejectedValue(reply)
  else request.mockResolvedValue(reply)
  const { press, result, calls } = open()
  await press('测试公开 API')
  expect([result(), calls().map(call => call.text())]).toEqual([text, [`GET/system/dict-data/type${status}`]])
})

test('calls for the signed-in wait for a sign-in, and the log keeps ten', async () => {
  const { press, result, calls } = open()
  await press('测试需认证 API')
  expect(result()).toBe('❌ 未登录，无法测试需认证的 API。请先登录！')
  // Without a sign-in the call is neither sent nor logged.
  expect([request.mock.calls.length, calls().length]).toEqual([0, 0])

  useUserStore().isLogin = true
  request.mockResolvedValue({ code: 0 })
  await press('测试需认证 API')
  // With the one before, eleven calls are made; the oldest entry drops out, which leaves ten
  // alike.
  for (let i = 0; i < 10; i++) await press('测试 Tallora API')
  expect(calls().map(call => call.text())).toEqual(Array(10).fill('GET/tallora/task/list0'))
})

test('the test login begins empty, sends a user name, and closes once it succeeded', async () => {
  const { press, result } = open()
  await press('显示登录弹窗')
  const dialog = () => document.querySelector('[role=dialog]')
  const fields = [...(dialog()?.querySelectorAll('input') ?? [])]
  expect(fields.map(field => field.value)).toEqual(['', ''])
  for (const [i, value] of ['13800000000', 'secret'].entries()) {
    // The fields are plain DOM elements, so setting a value has to be followed by an input event
    // before the page notices it.
    fields[i]!.value = value
    fields[i]!.dispatchEvent(new Event('input'))
  }
  const submit = async () => {
    dialog()?.querySelector('form')?.dispatchEvent(new Event('submit'))
    await flushPromises()
  }
  // The first login is refused and the second accepted, in the order of the two submits below.
  request.mockResolvedValueOnce({ code: 400, msg: '密码不正确' }).mockResolvedValueOnce({ code: 0 })
  await submit()
  expect([result(), dialog()?.checkVisibility()]).toEqual(['❌ 登录失败：密码不正确', true])
  await submit()
  expect(request.mock.lastCall?.[0].data).toEqual({ username: '13800000000', password: 'secret' })
  expect(result()).toBe('✅ 登录成功！现在可以测试 API 了。')
  // The dialog leaves the document some time after the success message, so its absence is waited
  // for.
  await vi.waitFor(() => expect(dialog()).toBeNull(), 30_000)
})
