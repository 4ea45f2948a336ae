import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { newEntry, newPage, pageKey } from '@/phone/open-pages'
import { useDelete } from './delete'
import { useEditPage } from './edit'
import { useGuardedPage } from './guarded'
import { leavePage } from './leave'
import { usePagedList } from './paged'

const phone = vi.hoisted(() => ({
  requireLogin: vi.fn(),
  back: vi.fn(),
  switchTab: vi.fn(),
  redirect: vi.fn(),
  pages: vi.fn(),
  toast: vi.fn(),
  dialog: vi.fn(),
}))
vi.mock('@/marlo/helper/auth-guard', () => ({ requireLogin: phone.requireLogin }))
vi.mock('@/phone/nav', () => phone)
vi.mock('@/phone/feedback', () => ({
  toast: phone.toast,
  dialog: phone.dialog,
  loading: { show: vi.fn(), hide: vi.fn() },
}))

/** Runs `setup` in a page of its own, which is on top. */
function open<T extends object>(address: string, setup: () => T) {
  const Blank = defineComponent(() => () => null)
  const page = newPage(newEntry(address), Blank, { title: '', pullDownRefresh: false })
  page.shown = true
  let made: T | undefined
  const view = mount(
    defineComponent(() => {
      made = setup()
      return () => null
    }),
    { global: { provide: { [pageKey]: page } } },
  )
  return { ...made!, page, close: () => view.unmount() }
}
/** An answer that comes when the test says so. */
function later<T>() {
  let answer: (value: T) => void = () => {}
  const promise = new Promise<T>(resolve => {
    answer = resolve
  })
  return { promise, answer }
}

beforeEach(() => {
  vi.resetAllMocks()
  vi.useFakeTimers()
  phone.requireLogin.mockResolvedValue(true)
  phone.pages.mockReturnValue(['/pages/memo/list', '/pages/memo/edit'])
})

test('a guarded page asks on every show, and loads when the user is signed in and the page no longer fresh', async () => {
  const load = vi.fn()
  const { page, state } = open('/pages/memo/list', () => useGuardedPage(load, { freshFor: 15_000 }))
  const showAgain = async (after: number) => {
    page.shown = false
    await vi.advanceTimersByTimeAsync(after)
    page.shown = true
    await flushPromises()
  }
  await flushPromises()
  expect([load.mock.calls.length, state.value]).toEqual([1, 'ready'])
  await showAgain(14_000)
  expect(load).toHaveBeenCalledTimes(1)
  phone.requireLogin.mockResolvedValueOnce(false)
  await showAgain(2000)
  expect(load).toHaveBeenCalledTimes(1)
  load.mockResolvedValueOnce(false)
  await showAgain(0)
  expect([load.mock.calls.length, state.value]).toEqual([2, 'error'])
  await showAgain(0)
  expect([load.mock.calls.length, state.value]).toEqual([3, 'ready'])
  expect(phone.requireLogin).toHaveBeenCalledTimes(5)
})

test('an edit page saves only over a loaded record, once, and then leaves', async () => {
  const record = later<object | null>()
  const load = vi.fn(() => record.promise)
  const save = vi.fn().mockResolvedValue({})
  const { submit, state } = open('/pages/memo/edit?id=5', () => useEditPage({ load, save }))
  await submit()
  expect([load.mock.lastCall, save.mock.calls.length]).toEqual([['5'], 0])
  record.answer({})
  await flushPromises()
  expect(state.value).toBe('ready')
  void submit()
  void submit()
  await vi.advanceTimersByTimeAsync(499)
  expect([save.mock.calls, phone.back.mock.calls.length]).toEqual([[['5']], 0])
  await vi.advanceTimersByTimeAsync(1)
  expect(phone.back).toHaveBeenCalledTimes(1)
})

test.each([
  ['no record with that id', '?id=5', { load: () => null }, '加载失败'],
  ['a form with a fault', '', { problem: () => '请输入标题' }, '请输入标题'],
  ['a save that the server refused', '', { save: () => null }, '保存失败，请重试'],
  ['a save that broke', '', { save: () => Promise.reject(new Error('空间不足')) }, '空间不足'],
])('an edit page stays open: %s', async (_, query, options, text) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { submit, isSaving } = open(`/pages/memo/edit${query}`, () =>
    useEditPage({ load: () => ({}), save: () => ({}), ...options }),
  )
  await flushPromises()
  await submit()
  await vi.runAllTimersAsync()
  expect(phone.toast.mock.lastCall?.[0]).toBe(text)
  expect([phone.back.mock.calls.length, isSaving.value]).toEqual([0, false])
})

test('an edit page that was opened by its address alone still leaves', async () => {
  phone.pages.mockReturnValue(['/pages/memo/edit'])
  const { submit } = open('/pages/memo/edit', () => useEditPage({ load: () => ({}), save: () => ({}) }))
  void submit()
  await vi.runAllTimersAsync()
  expect([phone.switchTab.mock.calls, phone.back.mock.calls]).toEqual([[['/pages/index/apps']], []])
  await leavePage('/pages/memo/list')
  expect(phone.redirect.mock.calls).toEqual([['/pages/memo/list']])
})

test('a page closed right after saving takes no other page with it', async () => {
  const { submit, close } = open('/pages/memo/edit', () => useEditPage({ load: () => ({}), save: () => ({}) }))
  void submit()
  await flushPromises()
  close()
  await vi.runAllTimersAsync()
  expect(phone.back).not.toHaveBeenCalled()
})

test('a paged list grows to its end, asks again for a page that failed, and heeds only the newest question', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const stored = [1, 2, 3, 4, 5].map(id => ({ id }))
  const fetch = vi.fn(async ({ pageNo, pageSize }: { pageNo: number; pageSize: number }) => ({
    code: 0,
    msg: '',
    data: { list: stored.slice((pageNo - 1) * pageSize, pageNo * pageSize), total: stored.length },
  }))
  const { rows, state, refresh, restart, more, page } = open('/pages/goods/list', () =>
    usePagedList(fetch, ({ id }) => id, { pageSize: 2 }),
  )
  await refresh()
  expect([rows.value, state.value]).toEqual([[1, 2], 'more'])

  fetch.mockRejectedValueOnce(new Error('offline'))
  page.bottomReached.call()
  await flushPromises()
  expect([rows.value, state.value]).toEqual([[1, 2], 'error'])
  await more()
  await more()
  expect([rows.value, state.value]).toEqual([[1, 2, 3, 4, 5], 'end'])
  await more()
  expect(fetch.mock.calls.map(([{ pageNo }]) => pageNo)).toEqual([1, 2, 2, 3])

  const slow = later<Awaited<ReturnType<typeof fetch>>>()
  fetch.mockReturnValueOnce(slow.promise)
  const first = refresh()
  const second = restart()
  expect(rows.value).toEqual([])
  await second
  slow.answer({ code: 0, msg: '', data: { list: [{ id: 9 }], total: 1 } })
  await first
  expect(rows.value).toEqual([1, 2])
})

test('nothing is deleted without a yes, and only one question is asked at a time', async () => {
  const remove = vi.fn()
  const [ask] = useDelete({ question: (name: string) => `确定要删除"${name}"吗？`, remove })
  const answer = later<boolean>()
  phone.dialog.mockReturnValueOnce(answer.promise).mockResolvedValueOnce(true)
  void ask('餐饮')
  void ask('餐饮')
  answer.answer(false)
  await flushPromises()
  expect([phone.dialog.mock.calls.length, remove.mock.calls.length]).toEqual([1, 0])
  expect(phone.dialog.mock.lastCall?.[0]).toMatchObject({ title: '确认删除', content: '确定要删除"餐饮"吗？' })
  await ask('交通')
  expect(remove.mock.calls).toEqual([['交通']])
})
