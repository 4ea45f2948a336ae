// The operator puts the server back from a copy: what came between is on phones alone, and comes back from there.
import { appendFileSync, cpSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { fieldsOf, rowsOf } from '#core/value'
import { renewKey } from '../../server/newKey'
import { startWorld } from './device'

/**
 * The tests below copy, replace and delete files in the server's folder, so its state has to be on
 * disk.
 */
const { device, person, makeCopy, putBack, whileStopped } = await startWorld({ isOnDisk: true })

/** Somebody's phone, with a copy of the server from before he wrote anything. */
async function beginDay() {
  const user = await person()
  const phone = await device('phone')
  const app = await phone.open()
  app.signIn(await user.signIn())
  // Made after signing in, so that the person and his session are in the copy and outlast putting
  // it back.
  await makeCopy()
  return { user, phone, app }
}

test('what the server refuses to take back stays to be mended, with its text and the reason', async () => {
  const { user, phone, app } = await beginDay()
  await app.memos().createMemo({ title: '船', content: '九点开船' })
  await app.memos().fetchMemoList()
  await putBack()
  // Making a record and giving one back are both refused, so the memo can't return to the server
  // by either way.
  phone.line.fate = call => (/give-back|create/.test(call) ? 'is refused' : 'arrives')
  await app.memos().fetchMemoList()
  await app.sendAll()
  // The app is opened again, because the text, the state and the reason must outlast a restart.
  const later = await phone.open()
  await later.memos().fetchMemoList()
  const refused = { content: '九点开船', syncState: 'refused', syncError: '这条记录不能保存' }
  expect(later.memos().memoList).toMatchObject([refused])
  phone.line.fate = () => 'arrives'
  await later.queueManager.retryAllFailed()
  expect(await user.list('memo')).toMatchObject([{ content: '九点开船' }])
})

/** The server does what it is asked there, and its answers are on their way until `arrive` is called. */
function holdAnswers(to: string) {
  // The fetch that is in place now is kept: the stub sends through it, and it is put back when the
  // test ends.
  const line = globalThis.fetch
  let arrive = () => {}
  const arrival = new Promise<void>(done => {
    arrive = done
  })
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    const reply = await line(url, init)
    // The request has been carried out by now, and only its answer is held. All held answers share
    // one promise, so a single `arrive` frees them, and later answers pass at once.
    if (url.includes(to)) await arrival
    return reply
  })
  onTestFinished(() => void vi.stubGlobal('fetch', line))
  return arrive
}

test('an answer of the lost state that comes when the new one has told its list counts for nothing', async () => {
  const { user, app } = await beginDay()
  const arrive = holdAnswers('/memo/create')
  const saved = app.memos().createMemo({ title: '船', content: '九点开船' })
  // The server must have the memo before it is put back, or nothing would be lost.
  await vi.waitFor(async () => expect(await user.list('memo')).toHaveLength(1))
  await putBack()
  // This list tells the app of the new state while the answer to the create is still held.
  await app.memos().fetchMemoList()
  // Were this answer believed, the memo would count as saved although the server no longer has it.
  arrive()
  await saved
  await app.sendAll()
  await app.memos().fetchMemoList()
  expect(await user.list('memo')).toMatchObject([{ content: '九点开船' }])
})

test('of many answers of the lost state none counts, though one of them makes the device ask for its list', async () => {
  const { user, phone, app } = await beginDay()
  const { id } = (await app.memos().createMemo({ title: '灯' }))!
  // This newer copy holds 灯, which the one from the beginning of the day lacks.
  await makeCopy()
  await app.memos().fetchMemoList()
  await app.sendAll()
  // Deleted past the phone, which therefore still pins a memo that the server doesn't have at that
  // moment.
  await user.ask(`DELETE /tallora/memo/delete?id=${id}`)
  phone.line.network = 'none'
  await app.memos().createMemo({ title: '船' })
  await app.memos().togglePin(id)
  phone.line.network = 'wifi'
  const arrive = holdAnswers('/together')
  const sent = app.sendAll()
  // Once 船 is alone in the list, the server has worked on what was sent, while the phone still
  // waits for the answers.
  await vi.waitFor(async () => expect(titlesOf(await user.list('memo'))).toEqual(['船']))
  // Now 船 is gone and 灯 is there again, the reverse of what the held answers tell. The phone has
  // to send 船 once more and must not drop 灯.
  await putBack()
  arrive()
  await sent
  await app.memos().fetchMemoList()
  await app.sendAll()
  expect(titlesOf(await user.list('memo'))).toEqual(titlesOf([{ title: '船' }, { title: '灯' }]))
})

test('what names a record whose making is still unanswered finds it, though the server has lost the first one', async () => {
  const { user, phone, app } = await beginDay()
  // The making of 订票 never reaches the server, while that of 旅行 is done there and only its answer
  // is missing.
  const fateOf = (body: string) => (body.includes('订票') ? 'is lost' : 'loses its answer')
  phone.line.fate = (call, body) => (call.includes('/create') ? fateOf(body) : 'arrives')
  const { id } = (await app.todo().createTask({ title: '旅行' }))!
  // The parent's id is one that the phone uses while it has no answer for 旅行.
  await app.todo().createTask({ title: '订票', parentId: id })
  await app.todo().fetchTaskList()
  await putBack()
  phone.line.fate = () => 'arrives'
  await app.sendAll()
  const [ticket, journey] = await user.list<{ id: number; parentId: number }>('task')
  // The ticket has to name the id that the journey has on the server now, not the one it was
  // written with.
  expect(ticket).toMatchObject({ title: '订票', parentId: journey!.id })
})

test('what is done to a record that the server has lost comes after it', async () => {
  const { user, phone, app } = await beginDay()
  phone.line.fate = call => (call.includes('/detail') ? 'is lost' : 'arrives')
  const { id } = (await app.todo().createTask({ title: '买菜' }))!
  await putBack()
  const later = await phone.open()
  // Lists alone arrive, so the phone learns that the task is lost, while the change and the
  // deletion stay on the phone.
  phone.line.fate = call => (call.includes('/list') ? 'arrives' : 'is lost')
  await later.todo().fetchTaskList()
  await later.todo().updateTask({ id, subtasks: [{ title: '米' }] })
  await later.todo().deleteTask(id)
  phone.line.fate = () => 'arrives'
  // The create is made the slowest call, so a change or deletion that didn't wait for it would
  // overtake it.
  phone.line.delay = call => (call.includes('/create') ? 100 : 0)
  await later.sendAll()
  expect(later.queue().totalCount).toBe(0)
  expect(await user.tasks()).toEqual([])
  // The task in the trash shows that it was made again first and deleted after that, not just
  // dropped on the phone.
  expect(await user.ask('GET /tallora/trash')).toMatchObject([{ dataTitle: '买菜' }])
})

/** The operator keeps the server's folder as it is, or starts it from such a copy. */
const keepAs = (name: string) => whileStopped(dataDir => cpSync(dataDir, `${dataDir}-${name}`, { recursive: true }))
const startFrom = (name: string) =>
  whileStopped(dataDir => {
    // cpSync merges into a folder that exists, so without this, files that the copy lacks would
    // stay.
    rmSync(dataDir, { recursive: true })
    cpSync(`${dataDir}-${name}`, dataDir, { recursive: true })
  })
/**
 * Sorted, so that lists can be compared whatever their order; the expected side must be sorted the
 * same way.
 */
const titlesOf = (records: readonly { title: string }[]) => records.map(({ title }) => title).sort()

test('what was deleted since the copy goes again, on whichever device, unless it was brought back since', async () => {
  const { user, phone, app } = await beginDay()
  const tablet = await device('tablet')
  const other = await tablet.open()
  other.signIn(await user.signIn())
  const [here, there, kept] = await Promise.all(['船', '灯', '海'].map(title => app.memos().createMemo({ title })))
  await other.memos().fetchMemoList()
  // All three memos are in this copy, so putting it back undoes both deletions that follow.
  await makeCopy()
  await app.memos().deleteMemo(here!.id)
  await other.memos().deleteMemo(there!.id)
  // From this list the phone learns that 灯 is gone, which was deleted on the tablet.
  await app.memos().fetchMemoList()
  // Opened anew before the server is put back, so what is known of the deletions has to be kept on
  // the phone.
  const later = await phone.open()
  await putBack()
  expect(titlesOf(await user.list('memo'))).toEqual(['海', '灯', '船'].sort())
  await later.memos().fetchMemoList()
  await later.sendAll()
  // The phone alone has asked so far, and it has deleted both memos again, also the one that the
  // tablet had deleted.
  expect(await user.list('memo')).toMatchObject([{ id: kept!.id }])
  expect(later.queue().totalCount).toBe(0)

  const [entry] = rowsOf(await user.ask('GET /tallora/trash')).map(fieldsOf)
  await user.ask(`POST /tallora/trash/restore/${entry!.id}`)
  // The tablet knows of the deletions too, but must not repeat the one that has been taken back
  // since.
  await other.memos().fetchMemoList()
  await other.sendAll()
  expect(titlesOf(await user.list('memo'))).toEqual(titlesOf([kept!, { title: String(entry!.dataTitle) }]))
})

test('what was brought back stays, though the server was started twice without a write in between', async () => {
  const { user, app } = await beginDay()
  const { id } = (await app.memos().createMemo({ title: '船' }))!
  await app.memos().fetchMemoList()
  await app.memos().deleteMemo(id)
  await app.sendAll()
  for (let start = 0; start < 2; start++) {
    await whileStopped(() => {})
    // The list is asked for after the first start only, so the phone meets the second one when the
    // memo is back already.
    if (!start) await app.memos().fetchMemoList()
  }
  const [entry] = rowsOf(await user.ask('GET /tallora/trash')).map(fieldsOf)
  await user.ask(`POST /tallora/trash/restore/${entry!.id}`)
  await app.memos().fetchMemoList()
  await app.sendAll()
  // The phone had deleted this memo itself, and still must not take the two starts for a reason to
  // delete it again.
  expect(titlesOf(await user.list('memo'))).toEqual(['船'])
})

test('what others have written since a copy stays when that was tried, and the original put back', async () => {
  const { user, app } = await beginDay()
  await keepAs('yesterday')
  const other = await (await device('tablet')).open()
  other.signIn(await user.signIn())
  // The phone has seen an empty list before the tablet writes 灯, and doesn't see that memo until
  // the state 'today' is back.
  await app.memos().fetchMemoList()
  await other.memos().createMemo({ title: '灯' })
  await keepAs('today')
  // The phone asks in both states, so it sees the server go back and then forward again.
  for (const state of ['yesterday', 'today']) {
    await startFrom(state)
    await app.memos().fetchMemoList()
  }
  await app.sendAll()
  // 灯 is unknown to the phone from before, and that must not make it delete the memo.
  expect(titlesOf(await user.list('memo'))).toEqual(['灯'])
})

test('what is a part of something that the server has lost waits until that is back', async () => {
  const { user, app } = await beginDay()
  const { useHabitStore } = await import('@/marlo/store/habit')
  const { id } = (await useHabitStore().createHabit({ title: '晨跑' }))!
  await useHabitStore().openHabitList()
  await putBack()
  // The server doesn't have the habit that this check-in names, while the phone still holds it.
  await useHabitStore().checkIn(id, '2027-01-02', '下雨也跑')
  await app.sendAll()
  expect(await user.list('plugin/habit')).toMatchObject([{ title: '晨跑' }])
  // Had the check-in gone ahead of its habit and been given up, its remark would be missing here.
  expect(await user.list('plugin/habit/checkin')).toMatchObject([{ remark: '下雨也跑' }])
})

test('a part goes for good with its whole, though the server had lost it', async () => {
  const { user, app } = await beginDay()
  const { useHabitStore } = await import('@/marlo/store/habit')
  const { useHabitCheckInStore } = await import('@/marlo/store/habitCheckIn')
  const { id } = (await useHabitStore().createHabit({ title: '晨跑' }))!
  // The copy has the habit but not the check-in, so after it is put back the phone alone holds
  // that part.
  await makeCopy()
  await useHabitStore().checkIn(id, '2027-01-02', '下雨也跑')
  await useHabitCheckInStore().openCheckInList()
  await putBack()
  await user.ask(`DELETE /tallora/plugin/habit/delete?id=${id}`)
  // The trash is emptied as well, so the habit can't come back and there is nothing left for the
  // check-in to wait for.
  for (const entry of rowsOf(await user.ask('GET /tallora/trash')))
    await user.ask(`DELETE /tallora/trash/${fieldsOf(entry).id}`)
  // Several rounds, so that a check-in which is given back or queued again each time would show.
  for (let i = 0; i < 3; i++) {
    await useHabitCheckInStore().openCheckInList()
    await app.sendAll()
  }
  expect(app.queue().totalCount).toBe(0)
  expect(useHabitCheckInStore().checkInList).toEqual([])
})

// The last value of a case is what the memo list holds in the end: his memo if he is known again,
// otherwise nothing.
test.each([
  ['his number', (his: string) => his, false, ['九点开船']],
  ["another one's number", () => '13700000000', false, []],
  ['his number, after he had left for good', (his: string) => his, true, []],
])('who registered after the copy was made does so again, with %s', async (_, numberOf, isClosed, held) => {
  // Made before the person exists, so putting it back loses the account itself, not just what he
  // wrote.
  await makeCopy()
  const user = await person()
  const phone = await device('phone')
  const app = await phone.open()
  const { default: watchUser } = await import('@/marlo/startup/user')
  const { keptPledge, useUserStore } = await import('@/marlo/store/user')
  const { AuthApi } = await import('@/marlo/api/member/auth')
  watchUser()
  app.signIn(await user.signIn())
  // The pledge has to be on the phone before the server forgets him, for both the login and the
  // registration below send it.
  await vi.waitFor(() => expect(keptPledge()).not.toBe(''))
  const { id } = useUserStore().userInfo
  await app.memos().createMemo({ title: '船', content: '九点开船' })
  await app.memos().fetchMemoList()
  await putBack()
  // His id is added to deleted.txt in the server's folder, which turns the third case into one who
  // has left for good.
  if (isClosed) await whileStopped(dataDir => appendFileSync(join(dataDir, 'deleted.txt'), `${id}\n`))
  await app.memos().fetchMemoList() // his session is over
  expect(useUserStore().isAway).toBe(true)

  const account = { mobile: numberOf(user.mobile), password: '1234', pledge: keptPledge() }
  // Only where his memo is to come back does the login tell him to register again. Otherwise it
  // answers that the number or the password is wrong.
  const advice = held.length ? '重新注册' : '手机号或密码不正确'
  expect(await AuthApi.login(account)).toMatchObject({ msg: expect.stringContaining(advice) })
  await AuthApi.register(account)
  await vi.waitFor(() => expect(useUserStore().userInfo.mobile).toBe(numberOf(user.mobile)))
  // Two rounds leave room for what a first list makes the app queue, and would show a memo that
  // turns up late or twice.
  for (let i = 0; i < 2; i++) {
    await app.memos().fetchMemoList()
    await app.sendAll()
  }
  expect(app.memos().memoList.map(({ content }) => content)).toEqual(held)
  // He gets his former id in the first case alone. In the others it is a new one, and the former
  // memo must not be shown to it.
  expect(useUserStore().userInfo.id === id).toBe(held.length > 0)
})

test('the key to the periods is lost: what is written waits, and phones give back what they hold', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { user, phone, app } = await beginDay()
  const { usePeriodStore } = await import('@/marlo/store/period')
  // Written while the key is there, so this record can't be read on the server once the key is
  // gone.
  await usePeriodStore().recordPeriod({ startDate: '2026-11-03', notes: '很累' })
  await usePeriodStore().fetchPeriodList()
  await whileStopped(dataDir => rmSync(join(dataDir, 'records.key')))
  // Without the key this one can't be stored, so it has to stay on the phone as waiting, and the
  // older one must not vanish from the list.
  await usePeriodStore().recordPeriod({ startDate: '2026-12-01' })
  await usePeriodStore().fetchPeriodList()
  await app.sendAll()
  expect(usePeriodStore().periodList).toMatchObject([{ syncState: 'waiting' }, { notes: '很累' }])

  await whileStopped(renewKey)
  const later = await phone.open()
  // The store is imported again after the app has been opened anew, and the name above is left to
  // the earlier opening.
  const { usePeriodStore: usePeriods } = await import('@/marlo/store/period')
  await usePeriods().fetchPeriodList()
  await later.sendAll()
  expect(later.queue().totalCount).toBe(0)
  // The older record is back with its notes, which the phone had kept, and the waiting one has
  // been stored too.
  expect(await user.list('period')).toMatchObject([{ startDate: '2026-12-01' }, { notes: '很累' }])
  // Asked a second time, `renewKey` reports that no records are missing, so the server has noticed
  // what the phone gave back.
  await whileStopped(dataDir => expect(renewKey(dataDir).join()).toContain('没有缺少的记录'))
})
