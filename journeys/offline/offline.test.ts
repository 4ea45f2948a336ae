// What a user does reaches the server once, in order, whatever happens to the line between them.
import process from 'node:process'
import { expect, test, vi } from 'vitest'
import { toDateString } from '#core/date'
import type { Id } from '#core/value'
import { storage } from '@/phone/storage'
import { chances, fill, pause, startWorld } from './device'

/**
 * Each test drives the app against a server through a line that it can spoil, and then compares
 * what the user has on the server with what the app shows. line.network takes the connection away,
 * line.fate decides what becomes of a single call, and line.delay holds it back. Writes go through
 * the stores or through app.api, wait in app.queue() when no answer comes, and are sent again by
 * sendAll() or processQueue(). Calling open() again restarts the app on the same storage, so only
 * what was stored survives. Waiting changes belong to the account that made them and stay hidden
 * while someone else is signed in.
 */
const { line, person, open } = await startWorld()

/** Holds a call on its way until the test goes on. */
function hold(...calls: string[]) {
  // The executor runs at once, so release is the real resolver before hold() returns. One promise
  // serves all held calls: release() frees them together, and later calls that match pass without
  // waiting, as it is already resolved.
  let release = () => {}
  const released = new Promise<void>(resolve => {
    release = resolve
  })
  line.delay = call => (calls.some(held => call.includes(held)) ? released : 0)
  return release
}
/**
 * Polls every millisecond until the call has been logged. Tests need this before they close the
 * app or change the user, or else there might be nothing on its way yet. As it searches the whole
 * log, an earlier call with the same address satisfies it too.
 */
const isUnderway = (call: string) =>
  vi.waitFor(() => expect(line.log.join()).toContain(call), { interval: 1, timeout: 30_000 })
/**
 * Sorted, so that comparisons leave out the order of the list; expected titles stand in code unit
 * order, 买 before 写 before 浇.
 */
const titles = (tasks: { title: string }[]) => tasks.map(task => task.title).sort()

test('a day in a tunnel: written, ticked, deleted, reopened, edited, and all of it arrives once', async () => {
  const user = await person()
  let app = await open()
  app.signIn(await user.signIn())
  const [first, second, third] = await Promise.all(
    ['浇花', '买菜', '取快递'].map(title => app.todo().createTask({ title })),
  )

  line.network = 'none'
  app.networkChanged()
  const made = (await app.todo().createTask({ title: '写信' }))!
  for (const task of [first, second]) await app.todo().updateTaskStatus(task!.id, 2)
  await app.todo().deleteTask(third?.id as Id)
  expect(titles(app.todo().taskList)).toEqual(['买菜', '写信', '浇花'])

  // No sign-in follows: the session, the list and the waiting changes must all come back from
  // storage.
  app = await open()
  await app.todo().fetchTaskList()
  expect(titles(app.todo().taskList)).toEqual(['买菜', '写信', '浇花'])
  expect(app.todo().taskList.find(task => task.title === '写信')).toMatchObject({ syncState: 'waiting' })
  await app.todo().updateTask({ ...made, title: '写信给妈妈' })

  line.network = 'wifi'
  await app.sendAll()
  const tasks = await user.tasks()
  expect(titles(tasks)).toEqual(['买菜', '写信给妈妈', '浇花'])
  expect(tasks.filter(task => task.status === 2)).toHaveLength(2)
  expect(titles(app.todo().taskList)).toEqual(titles(tasks))

  // the page that made the record is still open on the id that it had then
  await app.todo().updateTask({ ...made, title: '寄信' })
  expect(titles(await user.tasks())).toContain('寄信')
})

test('what names a record that is still to be made is sent after it, by the id that it got', async () => {
  const user = await person()
  let app = await open()
  app.signIn(await user.signIn())
  line.network = 'none'
  app.networkChanged()
  const parent = (await app.todo().createTask({ title: '搬家' }))!
  // parentId is the parent's temporary id. The server cannot know it, so it has to be replaced by
  // the id from the answer to the first create before this one goes out.
  await app.todo().createTask({ title: '打包', parentId: parent.id })
  app = await open()
  line.network = 'wifi'
  line.fate = call => (call.includes('/create') ? 'is answered late' : 'arrives')
  await app.sendAll()
  const tasks = await user.list<{ id: Id; title: string; parentId: Id }>('task')
  expect(tasks.find(({ title }) => title === '打包')?.parentId).toBe(tasks.find(({ title }) => title === '搬家')?.id)
})

test('what waits from an earlier version of the app is sent, too', async () => {
  const user = await person()
  const session = await user.signIn()
  const made = { userId: session.userId, deviceId: '', attempts: 0, createdAt: new Date().toISOString() }
  const change = (id: string, more: object) => ({ ...made, id, dataType: 'task', timestamp: Date.now(), ...more })
  // Two stored forms are covered: the change lists, where an update marked syncing refers to its
  // record as temp_1, and the offline queue, a JSON string that says tasks instead of task. The
  // update must find its create, so that the server ends with 甲二.
  const create = change('change_1', { operation: 'create', tempId: 'temp_1', data: { title: '甲' }, status: 'pending' })
  const update = change('change_2', { operation: 'update', data: { id: 'temp_1', title: '甲二' }, status: 'syncing' })
  const call = { id: '3_x', type: 'create', status: 'pending', payload: { dataType: 'tasks', data: { title: '乙' } } }
  storage.set('user-id', session.userId)
  storage.set('tallora_pending_changes', [create])
  storage.set('tallora_sent_changes', [update])
  storage.set('offline_queue', JSON.stringify([{ ...call, metadata: {}, createdAt: made.createdAt }]))
  const app = await open()
  app.signIn(session)
  await app.sendAll()
  expect(titles(await user.tasks())).toEqual(['乙', '甲二'])
  expect(storage.keys().filter(key => /pending|sent_changes|offline_queue/.test(key))).toEqual([])
})

test('what an earlier version of the app kept comes along once, though the first start was cut short', async () => {
  const session = await (await person()).signIn()
  const version = { id: 'version_1', dataType: 'tasks', dataId: 1, snapshotData: { title: '买茶' } }
  const kept = {
    'tallora-todo-cache': [1, 2, 3].map(id => ({ id, title: `第 ${id} 件事` })),
    'tallora-taken-change_1-cache': { id: 'change_1', dataType: 'task', operation: 'delete', data: { id: 2 }, at: 1 },
    tallora_version_history_list: [version],
    'aside:7:tallora-local-backup': '别人的备份',
  }
  storage.set('user-id', session.userId)
  line.network = 'none'
  // The second round puts the old keys back beside what the first start already took over, as if
  // that start had ended before removing them. Doing the work twice must leave one version and the
  // same two tasks.
  for (const _start of [1, 2]) {
    for (const [key, value] of Object.entries(kept)) storage.set(key, value)
    const app = await open()
    app.signIn(session)
    await app.todo().fetchTaskList()
    expect(titles(app.todo().taskList)).toEqual(['第 1 件事', '第 3 件事'])
    const { useVersionHistoryStore } = await import('@/marlo/store/version-history')
    await useVersionHistoryStore().restoreFromStorage()
    expect(useVersionHistoryStore().versionHistoryList).toEqual([version])
    expect(storage.get('own:7:tallora-local-backup')).toBe('别人的备份')
    expect(storage.keys().filter(key => key in kept)).toEqual([])
  }
})

test('a lost answer is no failure, and the repetition counts once', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  line.fate = call => (call.includes('/task/create') ? 'loses its answer' : 'arrives')
  expect(await app.todo().createTask({ title: '浇花' })).toMatchObject({ title: '浇花', syncState: 'waiting' })
  line.fate = () => 'meets trouble'
  // Trouble on the line is counted apart from refusal: nothing failed, the change just has no
  // answer yet and stays to be sent again.
  expect(await app.queueManager.processQueue()).toMatchObject({ success: false, failedCount: 0, reason: 'unanswered' })
  line.fate = () => 'arrives'
  await app.sendAll()
  expect(titles(await user.tasks())).toEqual(['浇花'])
  expect(app.queue().totalCount).toBe(0)
})

test('what is on its way when the app is closed arrives all the same', async () => {
  const user = await person()
  let app = await open()
  app.signIn(await user.signIn())
  line.fate = call => (call.includes('/task/create') ? 'hangs' : 'arrives')
  // Not awaited, since a call that hangs would keep the test here; isUnderway() makes sure it has
  // left before the app is closed.
  void app.todo().createTask({ title: '浇花' })
  await isUnderway('/task/create')
  line.fate = () => 'arrives'
  app = await open()
  await app.sendAll()
  expect(titles(await user.tasks())).toEqual(['浇花'])
})

test('an older text never lands on a newer one', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  const task = (await app.todo().createTask({ title: '一' }))!
  // A call is in the log by the time its delay is asked for, so the count is 1 for the first of
  // two equal addresses. That one takes 50 ms and the second none: 三 would overtake 二 if both were
  // sent at once.
  line.delay = call => (call.includes('/task/update') && line.log.filter(c => c === call).length === 1 ? 50 : 0)
  await Promise.all(['二', '三'].map(title => app.todo().updateTask({ ...task, title })))
  expect(titles(await user.tasks())).toEqual(['三'])

  // Now 四 stays behind unanswered while 五 gets through. When the queue is sent afterwards, 四 must
  // not come out on top.
  line.fate = call => (call.includes('/task/update') ? 'is lost' : 'arrives')
  await app.todo().updateTask({ ...task, title: '四' })
  line.fate = () => 'arrives'
  await app.todo().updateTask({ ...task, title: '五' })
  await app.sendAll()
  expect(titles(await user.tasks())).toEqual(['五'])

  line.delay = call => (call.includes('/task/status') ? 50 : 0)
  const id = task.id
  // Status 1 goes out slowly and the completion follows by another method; the later of the two,
  // status 2, has to stand.
  await Promise.all([app.todo().updateTaskStatus(id, 1), app.todo().batchCompleteTasks([id])])
  await app.sendAll()
  expect(await user.tasks()).toMatchObject([{ status: 2 }])
})

test('a list that was asked for before the queue was sent is asked for again', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  line.network = 'none'
  app.networkChanged()
  await app.todo().createTask({ title: '浇花' })
  line.network = 'wifi'
  line.fate = call => (call.includes('/task/list') ? 'is answered late' : 'arrives')
  // The list is asked for first and its answer comes late, while the create is sent 10 ms after.
  // That answer may predate the new task, so taking it as it is would make 浇花 vanish.
  await Promise.all([app.todo().fetchTaskList(), pause(10).then(app.sendAll)])
  expect(titles(app.todo().taskList)).toEqual(['浇花'])

  // while a long queue is sent, each answer is old when it comes
  line.network = 'none'
  app.networkChanged()
  for (let i = 0; i < 30; i++) await app.todo().createTask({ title: `第 ${i} 件事` })
  const shown = titles(app.todo().taskList)
  line.network = 'wifi'
  line.delay = call => (call.includes('/task/create') ? 10 : 0)
  app.networkChanged()
  await app.todo().fetchTaskList()
  // The slowed creates keep the queue busy while the list is fetched. From here list calls are
  // lost, so the 31 titles, 浇花 and the thirty, must hold without another answer.
  line.fate = call => (call.includes('/task/list') ? 'is lost' : 'arrives')
  while (app.queueManager.isProcessing) await pause(10)
  expect(titles(app.todo().taskList)).toEqual(shown)
})

test('a record can be read and written under each of its names and ids, also where nobody answers', async () => {
  const user = await person()
  let app = await open()
  app.signIn(await user.signIn())
  const course = (await app.todo().createTask({ title: '游泳', repeatType: 2, repeatWeekdays: [1], priority: 3 }))!
  // Pages write repeatWeekdays as an array, and the record also has to carry repeatDays, the same
  // days as text: [1, 3] becomes '1,3'.
  expect(await app.todo().updateTask({ ...course, repeatWeekdays: [1, 3] })).toMatchObject({ repeatDays: '1,3' })

  line.network = 'none'
  app = await open()
  app.told.length = 0
  expect(await app.todo().fetchTaskDetail(course.id)).toMatchObject({ title: '游泳' })
  expect(await app.todo().updateTask({ id: course.id, title: '跑步' })).toMatchObject({ priority: 3 })
  const made = (await app.todo().createTask({ title: '写信' }))!
  await app.todo().fetchTaskDetail(made.id)
  await app.todo().fetchTaskList()
  expect([app.told, app.todo().failed]).toEqual([[], false])

  line.network = 'wifi'
  await app.sendAll()
  // made.id is still the temporary id, while the record has a server id by now. currentTask,
  // fetched under the old id, and findTask() must both follow it.
  await app.todo().updateTaskStatus(made.id, 2)
  expect(app.todo().currentTask).toMatchObject({ title: '写信', status: 2 })
  expect(app.todo().findTask(made.id)).toMatchObject({ status: 2 })
  line.fate = () => 'is refused'
  await app.todo().fetchTaskList()
  expect(app.todo().failed).toBe(true)
})

test('a record written before the list is loaded joins what the device holds', async () => {
  const user = await person()
  let app = await open()
  app.signIn(await user.signIn())
  const first = await app.todo().createTask({ title: '浇花' })
  await app.todo().createTask({ title: '买菜' })
  const reopen = async (network: string) => {
    line.network = network
    app = await open()
  }
  await reopen('wifi')
  // The list has not been loaded since the restart. Storing it with 写信 alone would wipe the two
  // tasks that the device holds.
  await app.todo().createTask({ title: '写信' })
  await reopen('wifi')
  await app.todo().fetchTaskDetail(first?.id as Id)
  expect(app.todo().findTask(first?.id as Id)).toMatchObject({ title: '浇花' })
  await app.todo().deleteTask(first?.id as Id)
  await reopen('none')
  await app.todo().fetchTaskList()
  expect(titles(app.todo().taskList)).toEqual(['买菜', '写信'])

  // and once it is loaded, what the device held before is old
  await reopen('wifi')
  await app.todo().openTaskList()
  for (const { id } of app.todo().taskList) await app.todo().deleteTask(id)
  line.network = 'none'
  // An empty list that was loaded is still a loaded one: openTaskList() gives true offline, and
  // the old titles do not come back. The array is evaluated in order, so taskList is read after
  // the opening.
  expect([await app.todo().openTaskList(), app.todo().taskList]).toEqual([true, []])
})

test('a record that is read anew is new in the list too', async () => {
  const app = await open()
  app.signIn(await (await person()).signIn())
  const task = (await app.todo().createTask({ title: '一' }))!
  await app.api.updateTask({ id: task.id, title: '二' })
  await app.todo().fetchTaskDetail(task.id)
  expect(titles(app.todo().taskList)).toEqual(['二'])
})

test('an edit that starts while a tick is on its way keeps the tick', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  const task = (await app.todo().createTask({ title: '浇花' }))!
  line.delay = call => (call.includes('/status') ? 100 : 0)
  const id = task.id
  // The edit begins while the tick needs another 100 ms. It names only the title, and must not
  // send along the status 0 from before.
  await Promise.all([app.todo().updateTaskStatus(id, 2), app.todo().updateTask({ id, title: '浇两次花' })])
  line.delay = () => 0
  expect(await user.tasks()).toMatchObject([{ title: '浇两次花', status: 2 }])
})

test('what was done on a day without a network belongs to that day', async () => {
  // Only Date is faked, two days back; real timers keep the awaits and the line running. Date is
  // real again before the sending, so completion and arrival lie two days apart.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 2 * 86_400_000 })
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  const task = (await app.todo().createTask({ title: '浇花' }))!
  line.network = 'none'
  app.networkChanged()
  const day = toDateString(new Date())
  await app.todo().updateTaskStatus(task.id, 2)
  vi.useRealTimers()
  line.network = 'wifi'
  await app.sendAll()
  await app.todo().fetchTaskList()
  expect(app.todo().taskList).toMatchObject([{ completeTime: expect.stringContaining(day) }])
})

test('what the server refuses stays to be seen and mended, and holds up nothing else', async () => {
  const user = await person()
  let app = await open()
  app.signIn(await user.signIn())
  line.network = 'none'
  app.networkChanged()
  for (const title of ['甲', '乙', '丙']) await app.todo().createTask({ title })
  const refused = app.todo().taskList.find(task => task.title === '乙')
  await app.todo().updateTaskStatus(refused?.id as Id, 2)

  line.network = 'wifi'
  let creates = 0
  // creates counts only create calls, as && stops before it for others; the second one, 乙, is
  // refused. The tick on 乙 then has no record to land on and must stay here, while 丙 still goes
  // through.
  line.fate = call => (call.includes('/task/create') && ++creates === 2 ? 'is refused' : 'arrives')
  await app.sendAll()
  // A second sending must neither repeat the refused create, which would arrive now, nor tell the
  // user again.
  await app.sendAll()
  expect(titles(await user.tasks())).toEqual(['丙', '甲'])
  expect(app.told.filter(text => text.includes('同步失败'))).toHaveLength(1)

  app = await open()
  await app.todo().fetchTaskList()
  const shown = app.todo().taskList.find(task => task.title === '乙')!
  expect(shown).toMatchObject({ syncState: 'refused', syncError: '这条记录不能保存' })
  // until it is mended it stays on this device, and so does what is done to it
  expect(await app.todo().updateTaskStatus(shown.id, 0)).toBe(true)
  expect(await app.todo().updateTask({ ...shown, title: '乙'.repeat(300) })).toBeNull()
  expect(app.told).toEqual(['标题最多 200 个字'])
  // shown was read before the status was set to 0 and still carries 2. This save is the later one,
  // so the mended record arrives with status 2.
  await app.todo().updateTask({ ...shown, title: '乙二' })
  await app.sendAll()
  const tasks = await user.tasks()
  expect(titles(tasks)).toEqual(['丙', '乙二', '甲'])
  expect(tasks.find(task => task.title === '乙二')?.status).toBe(2)
  expect(app.queue().totalCount).toBe(0)
})

test('what was refused goes out as it is once its user has done what the server asked for, and saves it again', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  line.network = 'none'
  app.networkChanged()
  const made = (await app.todo().createTask({ title: '写信' }))!
  line.network = 'wifi'
  line.fate = () => 'is refused'
  await app.sendAll()
  line.fate = () => 'arrives'
  const refused = app.todo().findTask(made.id)!
  expect(refused).toMatchObject({ syncState: 'refused' })
  // No field changes; the save itself is the sign to try again. before holds the record as the
  // form opened on it.
  await app.todo().updateTask({ id: refused.id, before: refused })
  await app.sendAll()
  expect(titles(await user.tasks())).toEqual(['写信'])
})

test('the newest text stands, though the clock of the phone was put back before it was written', async () => {
  const user = await person()
  const first = await open()
  first.signIn(await user.signIn())
  const { id } = (await first.todo().createTask({ title: '写信' }))!
  await first.todo().fetchTaskList()
  await first.todo().updateTask({ id, title: '给妈妈写信' })
  await first.queueManager.processQueue()

  line.network = 'none'
  const later = await open()
  // Puts the app's clock behind that of the earlier edits, so the newest text bears the oldest
  // time. Going by the time alone would let 给妈妈写信 win.
  storage.set('tallora_clock_offset', -7_200_000)
  await later.todo().updateTask({ id, title: '给爸妈写信' })
  line.network = 'wifi'
  await later.sendAll()
  expect(titles(await user.tasks())).toEqual(['给爸妈写信'])
})

test('a change of a kind that nobody declared is refused, and holds up no other', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  line.network = 'none'
  app.networkChanged()
  // The cast gets a kind past the type check that the queue has no way to send. It stands first,
  // so 浇花 arriving shows that the queue goes on past it.
  app.queue().enqueue({ dataType: 'notification' as never, operation: 'update', data: { id: 1 } })
  await app.todo().createTask({ title: '浇花' })
  line.network = 'wifi'
  await app.sendAll()
  expect(titles(await user.tasks())).toEqual(['浇花'])
  expect(app.queue().failedChanges).toMatchObject([{ error: { message: '暂不支持的数据类型: notification' } }])
  expect(app.queue().pendingCount).toBe(0)
})

test('nothing is sent in the name of someone else', async () => {
  const [one, other] = [await person(), await person()]
  const app = await open()
  app.signIn(await one.signIn())
  line.network = 'none'
  app.networkChanged()
  await app.todo().createTask({ title: '甲的事' })
  app.signOut()
  line.network = 'wifi'
  await app.sendAll()
  expect(await one.tasks()).toEqual([])

  app.signIn(await other.signIn())
  await app.sendAll()
  // The other user neither sees 甲的事 nor sends it under his name; it goes out once its owner is
  // back.
  expect(app.todo().taskList).toEqual([])
  expect(await other.tasks()).toEqual([])

  app.signIn(await one.signIn())
  await app.sendAll()
  expect(titles(await one.tasks())).toEqual(['甲的事'])
  expect(await other.tasks()).toEqual([])
})

test.each(['he signs out', 'his session ends'])(
  'without a session nothing shows of what waits here: %s, and signs in again',
  async how => {
    const user = await person()
    let app = await open()
    app.signIn(await user.signIn())
    line.network = 'none'
    app.networkChanged()
    await app.memos().createMemo({ title: '密码本' })
    const { signOut } = await import('@/marlo/session/sign-out')
    const { clearSession } = await import('@/marlo/helper/auth-guard')
    async function expectNothing() {
      await app.memos().openMemoList()
      expect([app.memos().memoList, app.queue().totalCount]).toEqual([[], 0])
    }
    if (how === 'he signs out') {
      await signOut()
      await expectNothing()
    } else clearSession() // behind the sign-in page everything is as it was, until the app ends
    // Signing out hides things at once, an ended session only from the next start; after it both
    // cases must look the same.
    app = await open()
    await expectNothing()
    line.network = 'wifi'
    app.signIn(await user.signIn())
    await app.memos().openMemoList()
    expect(titles(app.memos().memoList)).toEqual(['密码本'])
    await app.sendAll()
    expect(titles(await user.list('memo'))).toEqual(['密码本'])
  },
)

test('what waits on a full device is still there when someone else has signed in', async () => {
  const [one, other] = [await person(), await person()]
  const app = await open()
  app.signIn(await one.signIn())
  line.network = 'none'
  app.networkChanged()
  await app.todo().createTask({ title: '甲的事' })
  const next = await other.signIn()
  const full = fill()
  // Storage is full during the change of user, so keeping the first user's changes must not depend
  // on storing anything more.
  app.signIn(next)
  full.mockRestore()
  line.network = 'wifi'
  app.signIn(await one.signIn())
  await app.sendAll()
  expect(titles(await one.tasks())).toEqual(['甲的事'])
  expect(await other.tasks()).toEqual([])
})

test('writes that end when someone else has signed in are neither lost nor his to see', async () => {
  const [one, other] = [await person(), await person()]
  const next = await other.signIn()
  let app = await open()
  app.signIn(await one.signIn())
  const task = (await app.todo().createTask({ title: '甲的事' }))!
  // The create above is in the log already; unless it is emptied, isUnderway('/task/create') would
  // be satisfied before the held one leaves.
  app.told.length = line.log.length = 0
  const release = hold('/task/update', '/task/create')
  line.fate = call => (call.includes('/task/create') ? 'loses its answer' : 'arrives')
  const writes = Promise.all([
    ...['甲的大事', '甲的喜事'].map(title => app.todo().updateTask({ ...task, title })),
    app.api.createTask({ title: '甲的密事' }),
  ])
  await isUnderway('/task/update')
  await isUnderway('/task/create')
  // The user changes while an update and a create are held. Their outcomes belong to the first
  // user: messages about them must not reach the second, and unfinished writes must wait for the
  // first.
  app.signIn(next)
  release()
  await writes
  line.fate = () => 'arrives'
  await app.sendAll()
  expect([app.told, await other.tasks()]).toEqual([[], []])
  line.network = 'none'
  app = await open()
  expect(app.todo().taskList).toEqual([])
  line.network = 'wifi'
  app.signIn(await one.signIn())
  await app.sendAll()
  // Of the two updates the later, 甲的喜事, stands. The create was carried out but not answered, so it
  // may be repeated and still makes one record.
  expect(titles(await one.tasks())).toEqual(['甲的喜事', '甲的密事'])
  expect(await other.tasks()).toEqual([])
})

test('who signs out while his changes are sent is not asked to sign in, and sends the rest later', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  line.network = 'none'
  app.networkChanged()
  const all = Array.from({ length: 250 }, (_, i) => `第 ${i} 件事`)
  for (const title of all) await app.todo().createTask({ title })
  line.network = 'wifi'
  line.log.length = 0
  const release = hold('/task/create')
  const replay = app.sendAll()
  await isUnderway('/task/create')
  app.signOut()
  release()
  await replay
  const { useModalStore } = await import('@/marlo/store/modal')
  // The creates on their way carry 200 of the 250 tasks and still arrive; the other 50 are kept.
  // No sign-in window opens for them, as auth is still empty.
  expect([useModalStore().auth, (await user.tasks()).length]).toEqual(['', 200])
  app.signIn(await user.signIn())
  await app.sendAll()
  expect(titles(await user.tasks())).toEqual(all.sort())
})

test('a full device says so, and still sends what it has', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  line.network = 'none'
  app.networkChanged()
  for (const title of ['甲', '乙']) await app.todo().createTask({ title })
  const full = fill()
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  // Without a network and without room the task can be kept nowhere, so the result is null and the
  // user is told, rather than shown a record that would be lost.
  expect(await app.todo().createTask({ title: '丙' })).toBeNull()
  expect(app.told.at(-1)).toBe('手机存储空间不足，未能保存')
  line.network = 'wifi'
  await app.sendAll()
  full.mockRestore()
  expect(titles(await user.tasks())).toEqual(['乙', '甲'])
  expect(app.queue().totalCount).toBe(0)
})

test('lists give way on a full device, the oldest first, and nothing else does', async () => {
  const app = await open()
  app.signIn(await (await person()).signIn())
  const lists = () => storage.keys().filter(key => key.startsWith('list:'))
  // 2000 characters give the memo list some bulk, so dropping it frees enough for a waiting
  // change.
  await app.memos().createMemo({ content: '长'.repeat(2000) })
  for (const [i, fetch] of [app.memos().fetchMemoList, app.todo().fetchTaskList].entries()) {
    await fetch()
    // Hiding the app makes it write its lists. Waiting for each in turn fixes their age: memos
    // first, tasks second.
    app.hide()
    await vi.waitFor(() => expect(lists()).toHaveLength(i + 1))
  }
  storage.set('own:7:backup', '别人的备份')
  line.network = 'none'
  const full = fill()
  expect(await app.todo().createTask({ title: '甲' })).toMatchObject({ syncState: 'waiting' })
  expect([lists().join(), storage.get('own:7:backup')]).toEqual([expect.stringMatching(/todo-cache$/), '别人的备份'])
  expect(app.told.at(-1)).toBe('手机存储空间不足，没有网络时可能看不到全部内容')
  full.mockRestore()
})

test('neither a clock that is put back nor another window keeps changes waiting', async () => {
  const app = await open()
  app.signIn(await (await person()).signIn())
  // performance is faked along with Date, since setSystemTime() moves only Date. After a day back
  // and 60 seconds on, a wait reckoned by Date would still have almost a day to run.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] })
  try {
    line.fate = () => 'is lost'
    await app.todo().createTask({ title: '浇花' })
    await app.queueManager.processQueue()
    expect(await app.queueManager.isDue()).toBe(false)
    vi.setSystemTime(Date.now() - 86_400_000)
    vi.advanceTimersByTime(60_000)
    expect(await app.queueManager.isDue()).toBe(true)
  } finally {
    vi.useRealTimers()
  }
  const key = storage.keys().find(each => each.startsWith('change:'))!
  const left = { ...Object(storage.get(key)), id: 'change_2' }
  app.queue().clearQueue()
  // Leaves a change as another window would: in storage under an id of its own, unknown to this
  // app's emptied queue. The network change must make the app find it there.
  storage.set(key.replace(/change_.*/, left.id), left)
  line.log.length = 0
  app.networkChanged()
  await isUnderway('/task/create')
})

test('what was tried in vain goes as soon as anything is answered, also where no browser told that the line was back', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  line.fate = () => 'is lost'
  await app.todo().createTask({ title: '浇花' })
  for (let i = 0; i < 3; i++) await app.queueManager.processQueue()
  // Three vain tries put off the next one. An answer to a quite different call, the memo list,
  // shows that the line is back and makes the queue due.
  expect(await app.queueManager.isDue()).toBe(false)
  line.fate = () => 'arrives'
  await app.memos().fetchMemoList()
  expect(await app.queueManager.isDue()).toBe(true)

  line.network = 'none'
  await app.todo().createTask({ title: '买菜' })
  line.network = 'wifi'
  await app.queueManager.processSoon()
  await vi.waitFor(() => expect(app.told).toEqual(['离线时的更改都已保存']))
  expect(titles(await user.tasks())).toEqual(['买菜', '浇花'])
})

test('a form that is saved again, since nobody answered and the device was full, makes one record', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  await app.todo().fetchTaskList()
  const full = fill()
  line.fate = call => (call.includes('/task/create') ? 'loses its answer' : 'arrives')
  const form = { title: '浇花', tags: ['家'], tempId: 'temp_1' }
  // The server has made the record, but the app has no answer and no room to remember the change,
  // so it reports failure. The form keeps its tempId, by which the second save is known as the
  // same record.
  expect(await app.todo().createTask(form)).toBeNull()
  line.fate = () => 'arrives'
  full.mockRestore()
  expect(await app.todo().createTask({ ...form, title: '浇树' })).toMatchObject({ title: '浇树' })
  expect(await user.list('task')).toMatchObject([{ title: '浇树', tags: '家' }])
})

test('a change that never gets a readable answer holds up none of many others, and shows that it waits', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  line.network = 'none'
  app.networkChanged()
  for (let i = 0; i < 30; i++) await app.todo().createTask({ title: i === 3 ? '拦下的' : `第 ${i} 件事` })
  line.network = 'wifi'
  // Trouble meets each call whose body holds this title, also one that carries others with it. The
  // rest can only arrive if they are sent without it: 29 of 30.
  line.fate = (_call, body) => (body.includes('拦下的') ? 'meets trouble' : 'arrives')
  for (let i = 0; i < 2; i++) await app.sendAll()
  expect(await user.tasks()).toHaveLength(29)
  const waiting = app.todo().taskList.filter(({ syncState }) => syncState)
  expect(waiting).toMatchObject([{ title: '拦下的', syncState: 'waiting' }])
})

test('what pages send directly waits under the same rules', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  const task = (await app.todo().createTask({ title: '一' }))!
  const id = task.id
  line.network = 'none'
  for (const title of ['二', '三']) await app.api.updateTask({ id, title })
  await app.api.createTask({ title: '四' })
  expect(await app.api.updateTask({ id, title: '长'.repeat(300) })).toMatchObject({ msg: '标题最多 200 个字' })
  line.network = 'wifi'

  let updates = 0
  line.fate = call => (call.includes('/task/update') && ++updates === 1 ? 'is lost' : 'arrives')
  await app.sendAll() // what gets no answer holds up nothing else, and goes once others are answered
  expect(titles(await user.tasks())).toEqual(['三', '四'])

  // no older text lands on a newer one, whichever way each of them takes
  const latest = async () => (await user.list<{ id: Id; title: string }>('task')).find(each => each.id === id)?.title
  line.network = 'none'
  await app.api.updateTask({ id, title: '六' })
  line.network = 'wifi'
  // 六 still waits in the queue when 七 is sent over a working line. If 七 went ahead and 六 followed,
  // the older text would stay.
  await app.api.updateTask({ id, title: '七' })
  await vi.waitFor(async () => expect(await latest()).toBe('七'), { timeout: 30_000 })
  line.network = 'none'
  await app.api.updateTask({ id, title: '八' })
  line.network = 'wifi'
  await app.todo().updateTask({ ...task, title: '九' })
  await app.sendAll()
  await app.sendAll()
  expect(await latest()).toBe('九')
})

test('a deleted record stays deleted, though a page still called it by its first name', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  line.network = 'none'
  const { id } = (await app.todo().createTask({ title: '一' }))!
  line.network = 'wifi'
  await app.sendAll()
  line.network = 'none'
  // id is the temporary one, though the server has given another. The update and the delete must
  // be seen to concern that same record, or the delete would miss it.
  await app.api.updateTask({ id, title: '二' })
  await app.todo().deleteTask(id)
  line.network = 'wifi'
  for (let i = 0; i < 2; i++) await app.sendAll()
  expect(await user.tasks()).toEqual([])
})

test('a form that stood open while its record was deleted here brings it back', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  line.network = 'none'
  const opened = (await app.memos().createMemo({ title: '一', content: '一' }))!
  line.network = 'wifi'
  await app.sendAll()
  line.network = 'none'
  await app.memos().deleteMemo(app.memos().memoList[0]!.id)
  // The list knew the memo by its server id, while the form still has the temporary one. It names
  // only the content; before carries the rest, so that the title 一 can come back.
  await app.memos().updateMemo({ id: opened.id, content: '二', before: opened })
  line.network = 'wifi'
  // The delete is slow, so a restored memo sent without waiting for it would be deleted after all.
  line.delay = call => (call.includes('/delete') ? 100 : 0)
  await app.sendAll()
  expect(await user.list('memo')).toMatchObject([{ title: '一', content: '二' }])
})

test('a thousand waiting changes start and grow without a pause', async () => {
  const user = await person()
  let app = await open()
  app.signIn(await user.signIn())
  line.network = 'none'
  app.networkChanged()
  app.queue().enqueueBatch(
    Array.from({ length: 1000 }, (_, i) => ({
      dataType: 'task' as const,
      operation: 'create' as const,
      data: { title: `第 ${i} 件事`, description: '一段普通长度的描述，像人们平常写的那样。'.repeat(3) },
      tempId: `temp_${i}`,
    })),
  )
  /** The processor's time, which a busy machine leaves as it is. */
  const cost = async (job: () => unknown) => {
    const before = process.cpuUsage()
    await job()
    const { user, system } = process.cpuUsage(before)
    return user + system
  }
  app = await open()
  const queue = app.queue().pendingChanges
  // The limit is measured and not fixed: sixty JSON copies of the queue on the same machine. Work
  // that copied the whole queue for each of the 1000 changes would cost far more and fail.
  const sixtyCopies = await cost(() => {
    for (let i = 0; i < 60; i++) JSON.parse(JSON.stringify(queue))
  })
  expect(await cost(() => app.todo().fetchTaskList())).toBeLessThan(sixtyCopies)
  expect(app.todo().taskList).toHaveLength(1000)
  expect(await cost(() => app.todo().createTask({ title: '再来一件' }))).toBeLessThan(sixtyCopies)
})

test.each([1, 2, 3, 4, 5, 6, 7, 8])('a day of chance, number %i', async seed => {
  const pick = chances(seed * 7919)
  const user = await person()
  let app = await open()
  app.signIn(await user.signIn())
  // The model of what should be on the server, under the id that each create returned. It is
  // changed only when the app said that a write was accepted, so a write that it turned down must
  // leave no trace.
  const wanted = new Map<Id, { title: string; status: number }>()
  line.fate = () => (['arrives', 'arrives', 'arrives', 'is lost', 'loses its answer'] as const)[pick(5)] ?? 'arrives'

  for (let step = 0; step < 60; step++) {
    const ids = [...wanted.keys()]
    // pick() gets at least 1; with no records ids[0] is undefined, and steps that need one create
    // a task instead.
    const id = ids[pick(Math.max(ids.length, 1))]
    const state = id === undefined ? undefined : wanted.get(id)
    // Of twelve: 0 turns the network on or off, 1 restarts, 2 reads the list, 3 to 5 create, 6 and
    // 7 edit, 8 to 10 set a status and 11 deletes.
    const action = pick(12)
    if (action === 0) {
      line.network = line.network === 'none' ? 'wifi' : 'none'
      app.networkChanged()
    } else if (action === 1) app = await open()
    else if (action === 2) await app.todo().fetchTaskList()
    else if (action < 6 || id === undefined || !state) {
      const made = (await app.todo().createTask({ title: `${seed}-${step}` }))!
      if (made) wanted.set(made.id, { title: made.title, status: 0 })
    } else if (action === 6) {
      const title = `${state.title}~${step}`
      const reply = await app.api.updateTask({ id: app.todo().findTask(id)?.id ?? id, title })
      if (reply && reply.code === 0) state.title = title
    } else if (action < 8) {
      const title = `${state.title}+${step}`
      const known = await app.todo().fetchTaskDetail(id)
      // The status comes from the model, so a detail read from an old answer cannot undo a tick.
      if (await app.todo().updateTask({ ...known, id, title, status: state.status })) state.title = title
    } else if (action < 11) {
      const status = pick(3)
      if (await app.todo().updateTaskStatus(id, status)) state.status = status
    } else if (await app.todo().deleteTask(id)) wanted.delete(id)
  }

  line.network = 'wifi'
  line.fate = () => 'arrives'
  await app.sendAll()
  await app.sendAll()
  await vi.waitFor(async () => {
    await app.sendAll()
    expect(storage.get('offline_queue') ?? '[]').toBe('[]')
  }, 30_000)
  const byTitle = (a: { title: string }, b: { title: string }) => a.title.localeCompare(b.title)
  const kept = (await user.tasks()).map(({ title, status }) => ({ title, status })).sort(byTitle)
  // Titles begin with the seed and the step of their creation, so no two records share one. Equal
  // lists then mean that nothing was lost, doubled or brought back.
  expect(kept).toEqual([...wanted.values()].sort(byTitle))
  expect(app.queue().totalCount).toBe(0)
  await app.todo().fetchTaskList()
  expect(titles(app.todo().taskList)).toEqual(titles(kept))
})
