// Days of chance with two phones that write to the same texts, lists and pictures, from forms that stood open meanwhile,
// on bad lines and with empty batteries, while the operator puts the server back from a copy, twice a day. In the end each
// sentence that anybody typed can be found again, and nothing stands twice. SEEDS=1-1000 runs more of them.
import { appendFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import process from 'node:process'
import { expect, test, vi } from 'vitest'
import { type Fields, fieldsOf, type Id, listOf, rowsOf } from '#core/value'
import { renewKey } from '../../server/newKey'
import { chances, type Fate, pause, startWorld } from './device'

const { device, person, makeCopy, putBack, whileStopped } = await startWorld({ isOnDisk: true })

interface Store {
  list: readonly Fields[]
  fetch(): Promise<unknown>
  create(record: Fields): Promise<unknown>
  update(record: { id: Id } & Fields): Promise<unknown>
  remove(id: Id): Promise<unknown>
}
type Device = Awaited<ReturnType<typeof device>>

/** The app with its stores under the same names. */
async function open(one: Device) {
  const app = await one.open()
  const { useDiaryStore } = await import('@/marlo/store/diary')
  const { usePeriodStore } = await import('@/marlo/store/period')
  const { kindOf } = await import('@/marlo/offline/kinds')
  await Promise.all(['diary', 'period'].map(kindOf))
  const stores = (): Record<string, Store> => {
    const [memo, task, diary, period] = [app.memos(), app.todo(), useDiaryStore(), usePeriodStore()]
    const named = (list: readonly object[], fetch: unknown, create: unknown, update: unknown, remove: unknown) =>
      ({ list, fetch, create, update, remove }) as Store
    return {
      memo: named(memo.memoList, memo.fetchMemoList, memo.createMemo, memo.updateMemo, memo.deleteMemo),
      task: named(task.taskList, task.fetchTaskList, task.createTask, task.updateTask, task.deleteTask),
      diary: named(diary.diaryList, diary.fetchDiaryList, diary.createDiary, diary.updateDiary, diary.deleteDiary),
      period: named(
        period.periodList,
        period.fetchPeriodList,
        period.recordPeriod,
        period.updatePeriodRecord,
        period.deletePeriodRecord,
      ),
    }
  }
  return { ...app, stores }
}
type App = Awaited<ReturnType<typeof open>>

/** What is typed in a kind, and of which things it has several. */
const fields: Record<string, { texts: string[]; lists: Record<string, (text: string) => unknown> }> = {
  memo: { texts: ['title', 'content'], lists: { tags: text => text } },
  task: { texts: ['title', 'description'], lists: { tags: text => text, subtasks: title => ({ title }) } },
  diary: { texts: ['content'], lists: { tags: text => text, images: text => `/infra/${text}.png` } },
  period: { texts: ['note'], lists: { symptoms: text => text } },
}
const kinds = Object.keys(fields)

/** Somebody's phone, with a copy of the server from before he wrote anything. */
async function beginDay() {
  const user = await person()
  const phone = await device('phone')
  const app = await phone.open()
  app.signIn(await user.signIn())
  await makeCopy()
  return { user, phone, app }
}

test('what the server refuses to take back stays to be mended, with its text and the reason', async () => {
  const { user, phone, app } = await beginDay()
  await app.memos().createMemo({ title: '船', content: '九点开船' })
  await app.memos().fetchMemoList()
  await putBack()
  phone.line.fate = call => (/give-back|create/.test(call) ? 'is refused' : 'arrives')
  await app.memos().fetchMemoList()
  await app.sendAll()
  const later = await phone.open()
  await later.memos().fetchMemoList()
  const refused = { content: '九点开船', syncState: 'refused', syncError: '这条记录不能保存' }
  expect(later.memos().memoList).toMatchObject([refused])
  phone.line.fate = () => 'arrives'
  await later.queueManager.retryAllFailed()
  expect(await user.list('memo')).toMatchObject([{ content: '九点开船' }])
})

test('an answer of the lost state that comes when the new one has told its list counts for nothing', async () => {
  const { user, app } = await beginDay()
  const line = globalThis.fetch
  let arrive = () => {}
  const arrival = new Promise<void>(done => {
    arrive = done
  })
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    const reply = await line(url, init)
    if (url.includes('/memo/create')) await arrival
    return reply
  })
  const saved = app.memos().createMemo({ title: '船', content: '九点开船' })
  await vi.waitFor(async () => expect(await user.list('memo')).toHaveLength(1))
  await putBack()
  await app.memos().fetchMemoList()
  arrive()
  await saved
  vi.stubGlobal('fetch', line)
  await app.sendAll()
  await app.memos().fetchMemoList()
  expect(await user.list('memo')).toMatchObject([{ content: '九点开船' }])
})

test('what is done to a record that the server has lost comes after it', async () => {
  const { user, phone, app } = await beginDay()
  phone.line.fate = call => (call.includes('/detail') ? 'is lost' : 'arrives')
  const { id } = (await app.todo().createTask({ title: '买菜' }))!
  await putBack()
  const later = await phone.open()
  phone.line.fate = call => (call.includes('/list') ? 'arrives' : 'is lost')
  await later.todo().fetchTaskList()
  await later.todo().updateTask({ id, subtasks: [{ title: '米' }] })
  await later.todo().deleteTask(id)
  phone.line.fate = () => 'arrives'
  phone.line.delay = call => (call.includes('/create') ? 100 : 0)
  await later.sendAll()
  expect(later.queue().totalCount).toBe(0)
  expect(await user.tasks()).toEqual([])
  expect(await user.ask('GET /tallora/trash')).toMatchObject([{ dataTitle: '买菜' }])
})

test('what is a part of something that the server has lost waits until that is back', async () => {
  const { user, app } = await beginDay()
  const { useHabitStore } = await import('@/marlo/store/habit')
  const { id } = (await useHabitStore().createHabit({ title: '晨跑' }))!
  await useHabitStore().openHabitList()
  await putBack()
  await useHabitStore().checkIn(id, '2027-01-02', '下雨也跑')
  await app.sendAll()
  expect(await user.list('plugin/habit')).toMatchObject([{ title: '晨跑' }])
  expect(await user.list('plugin/habit/checkin')).toMatchObject([{ remark: '下雨也跑' }])
})

test('a part goes for good with its whole, though the server had lost it', async () => {
  const { user, app } = await beginDay()
  const { useHabitStore } = await import('@/marlo/store/habit')
  const { useHabitCheckInStore } = await import('@/marlo/store/habitCheckIn')
  const { id } = (await useHabitStore().createHabit({ title: '晨跑' }))!
  await makeCopy()
  await useHabitStore().checkIn(id, '2027-01-02', '下雨也跑')
  await useHabitCheckInStore().openCheckInList()
  await putBack()
  await user.ask(`DELETE /tallora/plugin/habit/delete?id=${id}`)
  for (const entry of rowsOf(await user.ask('GET /tallora/trash')))
    await user.ask(`DELETE /tallora/trash/${fieldsOf(entry).id}`)
  for (let i = 0; i < 3; i++) {
    await useHabitCheckInStore().openCheckInList()
    await app.sendAll()
  }
  expect(app.queue().totalCount).toBe(0)
  expect(useHabitCheckInStore().checkInList).toEqual([])
})

test.each([
  ['his number', (his: string) => his, false, ['九点开船']],
  ["another one's number", () => '13700000000', false, []],
  ['his number, after he had left for good', (his: string) => his, true, []],
])('who registered after the copy was made does so again, with %s', async (_, numberOf, isClosed, held) => {
  await makeCopy()
  const user = await person()
  const phone = await device('phone')
  const app = await phone.open()
  const { default: watchUser } = await import('@/marlo/startup/user')
  const { keptPledge, useUserStore } = await import('@/marlo/store/user')
  const { AuthApi } = await import('@/marlo/api/member/auth')
  watchUser()
  app.signIn(await user.signIn())
  await vi.waitFor(() => expect(keptPledge()).not.toBe(''))
  const { id } = useUserStore().userInfo
  await app.memos().createMemo({ title: '船', content: '九点开船' })
  await app.memos().fetchMemoList()
  await putBack()
  if (isClosed) await whileStopped(dataDir => appendFileSync(join(dataDir, 'deleted.txt'), `${id}\n`))
  await app.memos().fetchMemoList() // his session is over
  expect(useUserStore().isAway).toBe(true)

  const account = { mobile: numberOf(user.mobile), password: '1234', pledge: keptPledge() }
  const advice = held.length ? '重新注册' : '手机号或密码不正确'
  expect(await AuthApi.login(account)).toMatchObject({ msg: expect.stringContaining(advice) })
  await AuthApi.register(account)
  await vi.waitFor(() => expect(useUserStore().userInfo.mobile).toBe(numberOf(user.mobile)))
  for (let i = 0; i < 2; i++) {
    await app.memos().fetchMemoList()
    await app.sendAll()
  }
  expect(app.memos().memoList.map(({ content }) => content)).toEqual(held)
  expect(useUserStore().userInfo.id === id).toBe(held.length > 0)
})

test('the key to the periods is lost: what is written waits, and phones give back what they hold', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { user, phone, app } = await beginDay()
  const { usePeriodStore } = await import('@/marlo/store/period')
  await usePeriodStore().recordPeriod({ startDate: '2026-11-03', notes: '很累' })
  await usePeriodStore().fetchPeriodList()
  await whileStopped(dataDir => rmSync(join(dataDir, 'records.key')))
  await usePeriodStore().recordPeriod({ startDate: '2026-12-01' })
  await usePeriodStore().fetchPeriodList()
  await app.sendAll()
  expect(usePeriodStore().periodList).toMatchObject([{ syncState: 'waiting' }, { notes: '很累' }])

  await whileStopped(renewKey)
  const later = await phone.open()
  const { usePeriodStore: usePeriods } = await import('@/marlo/store/period')
  await usePeriods().fetchPeriodList()
  await later.sendAll()
  expect(later.queue().totalCount).toBe(0)
  expect(await user.list('period')).toMatchObject([{ startDate: '2026-12-01' }, { notes: '很累' }])
  await whileStopped(dataDir => expect(renewKey(dataDir).join()).toContain('没有缺少的记录'))
})

const fates: Fate[] = ['is answered late', 'is lost', 'loses its answer', 'meets trouble']
const [first = 1, last = 2] = (process.env.SEEDS ?? '').split('-').filter(Boolean).map(Number)

test.each(Array.from({ length: last - first + 1 }, (_, i) => first + i))('days of chance, number %i', async seed => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const pick = chances(seed * 7919)
  const user = await person()
  const phones: { own: Device; app: App; form?: { kind: string; before: Fields } | undefined }[] = []
  for (const name of ['phone', 'tablet']) {
    const own = await device(`${name}_${seed}`)
    const app = await open(own)
    app.signIn(await user.signIn())
    await Promise.all(Object.values(app.stores()).map(store => store.fetch()))
    own.line.fate = () => fates[pick(10)] ?? 'arrives'
    phones.push({ own, app })
  }

  /** What was typed and taken: what is refused stays in its form. */
  const typed: string[] = []
  const writes: Promise<unknown>[] = []
  function write(work: Promise<unknown>, ...texts: string[]) {
    writes.push(work.then(saved => saved && typed.push(...texts)))
  }
  function edit({ app }: (typeof phones)[number], kind: string, before: Fields, text: string) {
    const { texts, lists } = fields[kind]!
    const id = before.id as Id
    const { update } = app.stores()[kind]!
    const names = Object.keys(lists)
    if (pick(2)) return write(update({ id, [texts[pick(texts.length)]!]: text, before }), text)
    const name = names[pick(names.length)]!
    const things = listOf(before[name])
    if (things.length && !pick(3)) write(update({ id, [name]: things.slice(1), before }))
    else write(update({ id, [name]: [...things, lists[name]!(text)], before }), text)
  }
  async function step(one: (typeof phones)[number], text: string) {
    const { own, app } = one
    const kind = kinds[pick(kinds.length)]!
    const store = app.stores()[kind]!
    const record = store.list[pick(Math.max(store.list.length, 1))]
    const action = pick(24)
    if (action === 0) {
      own.line.network = own.line.network === 'none' ? 'wifi' : 'none'
      app.networkChanged()
    } else if (action === 1) {
      if (pick(2)) await own.kill()
      one.app = await open(own)
    } else if (action < 4) void store.fetch()
    else if (action < 6) void app.queueManager.processSoon()
    else if (action < 10 || !record) {
      const startDate = `2026-0${1 + pick(4)}-10`
      const record = Object.fromEntries(fields[kind]!.texts.map(name => [name, text]))
      write(store.create(kind === 'period' ? { ...record, startDate } : record), text)
    } else if (action < 13) one.form = { kind, before: { ...record } }
    else if (action < 16 && one.form) {
      edit(one, one.form.kind, one.form.before, text)
      one.form = undefined
    } else if (action < 22) edit(one, kind, record, text)
    else if (kind !== 'period') write(store.remove(record.id as Id))
  }

  /** Where the day begins, the copies are made, and the server is put back. */
  const moments = [makeCopy, putBack, makeCopy, putBack]
  for (const [i, happens] of [...moments, undefined].entries()) {
    for (let count = 15 + pick(25); count > 0; count--) {
      await step(phones[pick(2)]!, `第${seed}-${i}-${count}句`)
      if (!pick(3)) await pause(pick(12))
    }
    await happens?.()
  }

  await Promise.all(writes)
  for (const { own, app } of phones) {
    Object.assign(own.line, { network: 'wifi', fate: () => 'arrives' })
    if (!(await import('@/marlo/session/session')).storedToken()) app.signIn(await user.signIn())
  }
  const exchange = async () => {
    for (const { app } of [...phones, ...phones]) {
      await app.sendAll()
      await Promise.all(Object.values(app.stores()).map(store => store.fetch()))
    }
  }
  await exchange()
  await exchange()

  const kept = async () =>
    Object.fromEntries(await Promise.all(kinds.map(async kind => [kind, await user.list<Fields>(kind)] as const)))
  const faults: string[] = []
  const there = await kept()
  for (const [kind, records] of Object.entries(there)) {
    const { texts, lists } = fields[kind]!
    const lookOf = (record: Fields) => JSON.stringify([...texts, ...Object.keys(lists)].map(name => record[name]))
    const looks = phones.map(
      ({ app }) => new Map(app.stores()[kind]!.list.map(each => [String(each.id), lookOf(each)])),
    )
    for (const id of new Set([...looks.flatMap(look => [...look.keys()]), ...records.map(({ id }) => String(id))])) {
      const seen = [...looks.map(look => look.get(id)), records.some(each => String(each.id) === id)]
      if (seen[0] !== seen[1] || !seen[0] || !seen[2])
        faults.push(`${kind} ${id} is known differently: ${seen.join(' | ')}`)
    }
    const names = records.map(({ startDate, tempId }) => startDate ?? tempId)
    for (const name of new Set(names))
      if (names.indexOf(name) !== names.lastIndexOf(name)) faults.push(`${kind} ${name} stands twice`)
  }
  for (const { app } of phones) if (app.queue().totalCount) faults.push(`${app.queue().totalCount} changes wait`)

  for (const entry of rowsOf(await user.ask('GET /tallora/trash')))
    await user.ask(`POST /tallora/trash/restore/${fieldsOf(entry).id}`)
  const found = JSON.stringify([await kept(), ...phones.map(({ own }) => own.own())])
  for (const text of typed) if (!found.includes(text)) faults.push(`${text} is gone`)
  expect(faults).toEqual([])
})
