/*
 * Presses the buttons of the sync test page and reads the log it shows. `open` mounts the page and
 * clears the log, so each test starts from the one entry about clearing; `press` finds a button by
 * its exact text and waits for the promises it set off. Every test gets a new Pinia, so the
 * network status set in one doesn't reach the next.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { useSyncStore } from '@/marlo/store/sync'
import SyncTest from './test.vue'

/**
 * Lifted above the imports together with the `vi.mock` that uses it.
 */
const request = vi.hoisted(() => vi.fn())
vi.mock('@/marlo/request', () => ({ request }))

async function open() {
  const view = mount(SyncTest, { global: { stubs: { MLayout: { template: '<div><slot /></div>' } } } })
  async function press(name: string) {
    await view
      .findAll('button')
      .find(button => button.text() === name)
      ?.trigger('click')
    await flushPromises()
  }
  /** The newest entries, newest first, each with its kind. */
  const log = (count?: number) =>
    view
      .findAll('li')
      .slice(0, count)
      .map(entry => `${entry.classes()[0]} ${entry.get('p').text()}`)
  await press('清空日志')
  return { press, log }
}

beforeEach(() => {
  setActivePinia(createPinia())
  vi.spyOn(console, 'info').mockImplementation(() => {})
})

// Replies that carry another code and a plain `false` both have to be logged as errors, with the
// reply itself as JSON.
test.each([
  [{ code: 0, data: { tasks: 7 } }, 'success 云端版本响应: {"code":0,"data":{"tasks":7}}'],
  [{ code: 500, msg: '维护中' }, 'error 云端版本响应: {"code":500,"msg":"维护中"}'],
  [false, 'error 云端版本响应: false'],
])('only a reply that succeeded is logged as a success: %j', async (reply, entry) => {
  request.mockResolvedValue(reply)
  const { press, log } = await open()
  await press('测试：获取云端版本')
  // Newest first: the outcome, the start of the test, then the clearing done by `open`.
  expect(log()).toEqual([entry, 'info 开始测试：获取云端版本...', 'info 日志已清空'])
})

test('local data are counted by kind; without a network the sync says that it could not run', async () => {
  const { press, log } = await open()
  await press('测试：收集本地数据')
  // Of the two newest entries this is the older one; the pattern needs a count of 0 for each kind
  // it names.
  expect(log(2)[1]).toMatch(/^success 本地数据收集成功: tasks: 0 条, .*periods: 0 条, .*habits: 0 条, .*: 0 条$/)
  useSyncStore().setNetworkStatus('offline')
  await press('测试：执行完整同步')
  expect(log(2)).toEqual(['error 错误类型: unknown', 'error 同步失败: 未知错误'])
})

test('the log keeps a hundred entries', async () => {
  request.mockResolvedValue(false)
  const { press, log } = await open()
  // At two entries a press, 51 presses and the clearing make 103. The oldest three go, so the last
  // one left is the start of the second press.
  for (let i = 0; i < 51; i++) await press('测试：网络连接')
  expect([log().length, log().at(-1)]).toEqual([100, 'info 开始测试：网络连接...'])
})
