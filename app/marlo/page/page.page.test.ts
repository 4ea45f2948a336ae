/*
 * Runs the composables of pages inside small mounted components, with navigation, messages and
 * sign-in mocked and the clock under the test's control. `open` gives a test a page whose `shown`
 * flag and signals it works by hand, and `later` holds an answer back until a chosen moment, so
 * that loads, saves and leaving can be put in an exact order. Mocks and timers start afresh before
 * each test, but `beforeEach` doesn't clear storage or the outbox. The tests on drafts therefore
 * sign in under user ids that they don't share.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { createApp, defineComponent } from 'vue'
import { saveForm } from '@/marlo/offline/forms'
import * as outbox from '@/marlo/offline/outbox'
import { note } from '@/marlo/request/unanswered'
import { newsCame } from '@/marlo/seams'
import { setupStores } from '@/marlo/store/setup'
import { newEntry, newPage, pageKey } from '@/phone/open-pages'
import { storage } from '@/phone/storage'
import { useDelete } from './delete'
import { useDetailPage } from './detail'
import { useEditPage } from './edit'
import { useGuardedPage } from './guarded'
import { leavePage } from './leave'
import { usePagedList } from './paged'

/**
 * Vitest lifts `vi.mock` above the imports, so what its factories use must be made by
 * `vi.hoisted`, or it wouldn't exist yet when they run.
 */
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
  // Adds its text only where no toast with a text came before it in the same test. So a refusal
  // that was already told in the server's words stays the last toast, and a general "保存失败" doesn't
  // cover it.
  complain: (text: string) => phone.toast.mock.lastCall?.[0] || phone.toast(text),
  isToastShown: () => Boolean(phone.toast.mock.lastCall?.[0]),
  dialog: phone.dialog,
  loading: { show: vi.fn(), hide: vi.fn() },
}))

/** Runs `setup` in a page of its own, which is on top. */
function open<T extends object>(address: string, setup: () => T) {
  const Blank = defineComponent(() => () => null)
  const page = newPage(newEntry(address), Blank, { title: '', pullDownRefresh: false })
  // Set before mounting, so that the composable finds its page on screen from the start.
  page.shown = true
  let made: T | undefined
  const view = mount(
    defineComponent(() => {
      // Must run within a component's setup: lifecycle hooks, `onScopeDispose` and the injected
      // page need an active instance. `mount` runs it at once, so `made` is filled when `open`
      // returns.
      made = setup()
      return () => null
    }),
    { global: { provide: { [pageKey]: page } } },
  )
  // Unmounting ends the scope, which is how `useFarewell` learns that the user has gone.
  return { ...made!, page, close: () => view.unmount() }
}
/** An answer that comes when the test says so. */
function later<T>() {
  let answer: (value: T) => void = () => {}
  // The promise calls its executor at once, so `answer` is already the real resolver when it is
  // handed out below.
  const promise = new Promise<T>(resolve => {
    answer = resolve
  })
  return { promise, answer }
}

beforeEach(() => {
  // Comes first, since it also drops the results that mocks were given; the defaults below would
  // be lost after it.
  vi.resetAllMocks()
  vi.useFakeTimers()
  phone.requireLogin.mockResolvedValue(true)
  // Two open pages make `leavePage` go back; with one it would redirect or switch to the apps tab.
  phone.pages.mockReturnValue([{ route: 'pages/memo/list' }, { route: 'pages/memo/edit' }])
})

test('a guarded page asks on every show, and loads when the user is signed in and the page no longer fresh', async () => {
  const load = vi.fn()
  const { page, state, reload } = open('/pages/memo/list', () => useGuardedPage(load, { freshFor: 15_000 }))
  const showAgain = async (after: number) => {
    page.shown = false
    await vi.advanceTimersByTimeAsync(after)
    page.shown = true
    await flushPromises()
  }
  await flushPromises()
  expect([load.mock.calls.length, state.value]).toEqual([1, 'ready'])
  // 14 of the 15 seconds have passed, so the page is still fresh.
  await showAgain(14_000)
  expect(load).toHaveBeenCalledTimes(1)
  phone.requireLogin.mockResolvedValueOnce(false)
  // Now 16 seconds have passed and the page is due, but without a sign-in nothing is loaded.
  await showAgain(2000)
  expect(load).toHaveBeenCalledTimes(1)
  load.mockResolvedValueOnce(false)
  await showAgain(0)
  expect([load.mock.calls.length, state.value]).toEqual([2, 'error'])
  // No time passes here: a failed load doesn't count as fresh, so the next show tries again.
  await showAgain(0)
  expect([load.mock.calls.length, state.value]).toEqual([3, 'ready'])
  load.mockResolvedValueOnce(false)
  await reload() // by a button, while the last good load is still fresh
  await showAgain(0)
  expect([load.mock.calls.length, state.value]).toEqual([5, 'ready'])
  await page.pulled.call()
  expect(load).toHaveBeenCalledTimes(6)
  // The first show and five more asked for the sign-in; `reload` and the pull went without it.
  expect(phone.requireLogin).toHaveBeenCalledTimes(6)
})

test('a page that failed without a network loads when that is back', async () => {
  const load = vi.fn().mockResolvedValue(false)
  const { state } = open('/pages/memo/list', () => useGuardedPage(usePagedList(load, row => row).refresh))
  await flushPromises()
  // The event alone wouldn't change what `navigator.onLine` says, so both are faked together.
  const isOnline = vi.spyOn(navigator, 'onLine', 'get')
  const turn = async (on: boolean) => {
    isOnline.mockReturnValue(on)
    dispatchEvent(new Event(on ? 'online' : 'offline'))
    await flushPromises()
    return [load.mock.calls.length, state.value]
  }
  expect(await turn(false)).toEqual([1, 'error'])
  load.mockResolvedValue({ code: 0, msg: '', data: [] })
  expect(await turn(true)).toEqual([2, 'ready'])
  await turn(false)
  // Still two loads: the page is ready, so the network's return gives it no reason to ask again.
  expect(await turn(true)).toEqual([2, 'ready'])
})

test('what was written here is sent before a page loads; where that takes long, it loads once more', async () => {
  setupStores(createApp({}))
  storage.set('token', 'x')
  storage.set('user-id', 6)
  const write = () => outbox.add(outbox.build({ dataType: 'memo', operation: 'delete', data: { id: 1 } }))
  const arrive = () =>
    outbox.edit(
      () => true,
      () => undefined,
    )
  const load = vi.fn()
  await outbox.opened()
  void write()
  const { reload } = open('/pages/trash/trash', () => useGuardedPage(load))
  // A write is still waiting, and one second isn't enough for the page to go on without it.
  await vi.advanceTimersByTimeAsync(1000)
  expect(load).toHaveBeenCalledTimes(0)
  void arrive()
  await flushPromises()
  expect(load).toHaveBeenCalledTimes(1)
  void write()
  void reload()
  // Within three seconds the page stops waiting and loads with the write still unsent. That answer
  // may lack the change, hence the third load once the outbox has been worked through.
  await vi.advanceTimersByTimeAsync(3000)
  expect(load).toHaveBeenCalledTimes(2)
  void arrive()
  await flushPromises()
  expect(load).toHaveBeenCalledTimes(3)
})

test('a page that stands on what others write loads again when they do, at the latest on its next show', async () => {
  const load = vi.fn()
  const how = { freshFor: 15_000, standsOn: ['ware'] }
  const { page, close } = open('/pages/goods/list', () => useGuardedPage(load, how))
  await flushPromises()
  const hear = async (kind: string) => {
    newsCame.run(new Set([kind]))
    await flushPromises()
    return load.mock.calls.length
  }
  // The calls run one after the other: "task" isn't in `standsOn` and changes nothing, while
  // "ware" loads again well within the 15 seconds.
  expect([await hear('task'), await hear('ware')]).toEqual([1, 2])
  page.shown = false
  // Off screen the news is only remembered; the next show then loads although the page is still
  // fresh.
  expect(await hear('ware')).toBe(2)
  page.shown = true
  await flushPromises()
  expect(load).toHaveBeenCalledTimes(3)
  close()
  expect(await hear('ware')).toBe(3)
})

const memo = { title: '旧的', tags: ['家'] }
/**
 * The edit page is wrapped in an object because `open` spreads what it gets: spread itself, it
 * would be copied as it stood then and no longer follow its state.
 */
const editPage = (query: string, options: object = {}) =>
  open(`/pages/memo/edit${query}`, () => ({
    edit: useEditPage({ blank: memo, load: () => memo, create: () => ({}), update: () => ({}), ...options }),
  }))

test('an edit page saves only over a loaded record, only what was changed, once, and then leaves', async () => {
  const record = later<typeof memo | null>()
  const load = vi.fn(() => record.promise)
  const update = vi.fn().mockResolvedValue({})
  const { edit } = editPage('?id=5', { load, update })
  // The record hasn't come yet, so this must not send the blank form over it.
  await edit.submit()
  expect([load.mock.lastCall, update.mock.calls.length]).toEqual([['5'], 0])
  record.answer(memo)
  await flushPromises()
  expect(edit.state).toBe('ready')
  edit.form.title = '新的'
  void edit.submit()
  void edit.submit()
  // Leaving waits 500 ms, the default pause of `useFarewell`: at 499 the one update is sent and
  // the page still open, a millisecond later it goes back.
  await vi.advanceTimersByTimeAsync(499)
  expect([update.mock.calls, phone.back.mock.calls.length]).toEqual([[[{ id: '5', title: '新的', before: memo }]], 0])
  await vi.advanceTimersByTimeAsync(1)
  expect(phone.back).toHaveBeenCalledTimes(1)
})

// Each row holds a query, the options that replace the defaults of `editPage`, and the last toast
// expected.
test.each([
  ['no record with that id', '?id=5', { load: () => null }, '加载失败'],
  ['a record that he may only read', '?id=5', { load: () => ({ ...memo, sharedAs: 'reader' }) }, '没有权限'],
  ['a form with a fault', '', { problem: () => '请输入标题' }, '请输入标题'],
  ['a save that nobody answered', '', { create: () => null }, '保存失败，请重试'],
  ['a save that broke', '', { create: () => Promise.reject(new Error('空间不足')) }, '空间不足'],
  ['a save that the server refused', '', { create: () => phone.toast('标题最多50字') }, '标题最多50字'],
])('an edit page stays open: %s', async (_, query, options, text) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { edit } = editPage(query, options)
  await flushPromises()
  await edit.submit()
  await vi.runAllTimersAsync()
  expect(phone.toast.mock.lastCall?.[0]).toBe(text)
  // `isSaving` has to fall again after a failure, or the user couldn't try once more.
  expect([phone.back.mock.calls.length, edit.isSaving]).toEqual([0, false])
})

test.each([
  ['his own', undefined, [true, true]],
  ["another's", 'member', [false, false]],
])('a record has the buttons that its reader may use: %s', (_, sharedAs, expected) => {
  const remove = async () => true
  const { detail } = open('/pages/memo/detail?id=5', () => ({
    detail: useDetailPage({ load: async () => memo, find: () => ({ ...memo, sharedAs }), remove }),
  }))
  expect([detail.isOwn, detail.remove !== undefined]).toEqual(expected)
})

test('what was written in a form is thrown away only after a yes', async () => {
  const { edit } = editPage('')
  phone.dialog.mockResolvedValueOnce(false).mockResolvedValueOnce(true)
  edit.form.title = '没写完'
  await edit.leave()
  expect([phone.dialog.mock.calls.length, phone.back.mock.calls.length]).toEqual([1, 0])
  await edit.leave()
  expect(phone.back).toHaveBeenCalledTimes(1)
})

test('what was left in a form is offered to its user, over the record as it is now, until it is saved or thrown away', async () => {
  storage.set('token', 'x')
  let record = { id: 5, title: '旧的', tags: ['家'] }
  const asked = () => phone.dialog.mock.calls.length
  const update = vi.fn().mockResolvedValue({})
  async function openAs(user: number) {
    storage.set('user-id', user)
    // Clears the count of questions, so `asked` tells only of those since this opening. It has to
    // be read after `openAs`, as the arrays below do by their order.
    phone.dialog.mockClear().mockResolvedValue(true)
    const page = editPage('?id=5', { load: () => record, update })
    await vi.advanceTimersByTimeAsync(500)
    return page
  }
  const first = await openAs(1)
  first.edit.form.title = '写了一半'
  // Gives the form time to put its draft away before the page closes.
  await vi.advanceTimersByTimeAsync(500)
  first.close() // without a word: the session is over

  record = { ...record, title: '别处改的', tags: ['公司'] }
  expect([(await openAs(2)).edit.form.title, asked()]).toEqual(['别处改的', 0])
  const second = await openAs(1)
  // Only the title that he touched is laid over the new record; the tags are the ones set
  // elsewhere.
  expect([second.edit.form, asked()]).toEqual([{ ...record, title: '写了一半' }, 1])
  void second.edit.submit()
  await vi.runAllTimersAsync()
  // another device's title, which he hasn't read, isn't what he wrote over
  expect(update.mock.lastCall).toEqual([{ id: '5', title: '写了一半', before: { ...record, title: '旧的' } }])
  expect([(await openAs(1)).edit.isTouched, asked()]).toEqual([false, 0])
})

test('nobody is asked to give up what was sent and had no answer, though the page has loaded again since', async () => {
  storage.set('token', 'x')
  storage.set('user-id', 4)
  const { edit, close } = editPage('')
  await vi.advanceTimersByTimeAsync(500)
  Object.assign(edit.form, { title: '买菜', tags: ['周末'] })
  await vi.advanceTimersByTimeAsync(500)
  const call = { url: '/tallora/memo/create', method: 'POST', data: { ...edit.form } }
  const write = await saveForm(edit.form, () => note(4, call))
  write.unanswered()
  // A new array with the same content: tags count as changed by what they hold, not by which array
  // it is.
  edit.form.tags = ['周末']
  await vi.advanceTimersByTimeAsync(500)
  await edit.leave()
  expect(phone.dialog).not.toHaveBeenCalled()
  edit.form.tags = ['周日']
  await edit.leave()
  expect(phone.dialog).toHaveBeenCalledTimes(1)
  close()
})
test('what the server has taken is no draft, though the page was left before; another write takes none of it along', async () => {
  storage.set('token', 'x')
  storage.set('user-id', 3)
  const entered = { title: '买菜', tags: ['周末'] }
  phone.dialog.mockResolvedValue(true)
  // Each pair is what a call sends and what the next blank page then shows. A call with other data
  // leaves the draft, which the yes above brings back; a call with the form's own data uses it up,
  // so the form is blank again.
  for (const [data, left] of [
    [{ name: '买菜' }, entered],
    [entered, memo],
  ]) {
    const { edit, close } = editPage('')
    await vi.advanceTimersByTimeAsync(500)
    Object.assign(edit.form, entered)
    await vi.advanceTimersByTimeAsync(500)
    const call = { url: '/tallora/memo/create', method: 'POST', data }
    const write = await saveForm(edit.form, () => note(3, call))
    write.answered(true)
    close()
    await vi.advanceTimersByTimeAsync(500)
    const next = editPage('')
    await vi.advanceTimersByTimeAsync(500)
    expect(next.edit.form).toEqual(left)
    next.close()
  }
})

test('who comes back to a form, from its history say, finds the record as it is now, unless he was writing', async () => {
  let record = memo
  const { edit, page } = editPage('?id=5', { load: () => record })
  await flushPromises()
  const comeBack = async (title: string) => {
    record = { ...memo, title }
    page.shown = false
    // Without this flush a watcher with Vue's usual timing would see `shown` go from true to true
    // and miss the return.
    await flushPromises()
    page.shown = true
    await flushPromises()
    return edit.form.title
  }
  expect(await comeBack('恢复的')).toBe('恢复的')
  edit.form.title = '写了一半'
  expect(await comeBack('又恢复的')).toBe('写了一半')
})

test('after a save the page that comes next is gone back to, or takes the place of the form', async () => {
  // In the first stack the list lies at 0 of three pages, so `back` gets 3 - 1 - 0 = 2. In the
  // second nothing lies below the form, so the list takes its place.
  const stacks = [['pages/exam/list', 'pages/exam/detail', 'pages/exam/edit'], ['pages/exam/edit']]
  for (const stack of stacks) {
    phone.pages.mockReturnValue(stack.map(route => ({ route })))
    void editPage('', { next: '/pages/exam/list' }).edit.submit()
    await vi.runAllTimersAsync()
  }
  expect([phone.back.mock.calls, phone.redirect.mock.calls]).toEqual([[[2]], [['/pages/exam/list']]])
  // The stack still has the one page and no main page is given, which leaves the apps tab.
  await leavePage()
  expect(phone.switchTab.mock.calls).toEqual([['/pages/index/apps']])
})

test('a page closed right after saving takes no other page with it', async () => {
  const { edit, close } = editPage('')
  void edit.submit()
  await flushPromises()
  // Closes within the pause before leaving; going back now would close the page below as well.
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
  // After the failure `more` repeats page 2 instead of going on to 3, which would leave out rows 3
  // and 4.
  await more()
  await more()
  expect([rows.value, state.value]).toEqual([[1, 2, 3, 4, 5], 'end'])
  // At the end `more` asks nothing, so the pages asked for stay 1, 2, 2, 3.
  await more()
  expect(fetch.mock.calls.map(([{ pageNo }]) => pageNo)).toEqual([1, 2, 2, 3])

  const slow = later<Awaited<ReturnType<typeof fetch>>>()
  fetch.mockReturnValueOnce(slow.promise)
  // `refresh` reaches `fetch` before it returns and so takes the slow promise; `restart` gets the
  // normal answer. The late row 9 belongs to an older turn and is dropped.
  const first = refresh()
  const second = restart()
  expect(rows.value).toEqual([])
  await second
  slow.answer({ code: 0, msg: '', data: { list: [{ id: 9 }], total: 1 } })
  await first
  expect(rows.value).toEqual([1, 2])
})

test('a paged list whose rows have changed is asked for as far as it is on screen, and misses none', async () => {
  let stored = [1, 2, 3, 4, 5, 6, 7]
  const { rows, refresh, renew, amend, more } = open('/pages/order/list', () =>
    usePagedList(
      async ({ pageNo, pageSize }) => {
        const list = stored.slice((pageNo - 1) * pageSize, pageNo * pageSize).map(id => ({ id }))
        return { code: 0, msg: '', data: { list, total: stored.length } }
      },
      ({ id }) => id,
      { pageSize: 2 },
    ),
  )
  await refresh()
  await more()
  stored = [1, 3, 4, 5, 6, 7]
  // Two pages of 2 are on screen, so this asks for page 1 with a size of 4 and gets 1, 3, 4, 5.
  await renew()
  expect(rows.value).toEqual([1, 3, 4, 5])
  stored = [3, 4, 5, 6, 7]
  amend([3, 4, 5])
  // Asks for the first 3 × 2 = 6 rows at once. Page 3 alone would bring only 7 and miss 6, since
  // the rows have moved up.
  await more()
  expect(rows.value).toEqual([3, 4, 5, 6, 7])
})

test('nothing is deleted without a yes, and only one question is asked at a time', async () => {
  const remove = vi.fn()
  const [ask] = useDelete({ question: (name: string) => `确定要删除"${name}"吗？`, remove })
  const answer = later<boolean>()
  // The second question would get a yes: if the repeated tap opened one, `remove` would be called
  // and the test fail.
  phone.dialog.mockReturnValueOnce(answer.promise).mockResolvedValueOnce(true)
  void ask('餐饮')
  void ask('餐饮')
  answer.answer(false)
  await flushPromises()
  expect([phone.dialog.mock.calls.length, remove.mock.calls.length]).toEqual([1, 0])
  expect(phone.dialog.mock.lastCall?.[0]).toMatchObject({ title: '确认删除', content: '确定要删除"餐饮"吗？' })
  // The first question is answered by now, so another may be asked.
  await ask('交通')
  expect(remove.mock.calls).toEqual([['交通']])
})
