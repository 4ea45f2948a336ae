// What is written in a tunnel belongs to something that is deleted elsewhere meanwhile: no text goes with that, and what he
// deleted himself stays deleted.
import { expect, test } from 'vitest'
import { taskRepeat } from '#core/task'
import { type Fields, fieldsOf, type Id } from '#core/value'
import { pause, startWorld } from './device'

/**
 * Sets deletions on one device against writes that another made without a network, and checks what
 * the server holds once both are heard. A typical test prepares records online, lets both devices
 * load them, calls travel('none'), writes and deletes, then calls arrive and reads the server
 * through user. New text saves or brings back its record, while a mere tick does not. The world is
 * shared, so each test takes a new user, whose lists hold nothing from the others.
 */
const { person, device } = await startWorld()
type Device = Awaited<ReturnType<typeof device>>
type User = Awaited<ReturnType<typeof person>>

/**
 * Serves the tablet and the reader too. The stores are imported after the device is opened, and
 * the app's own members are spread into the result beside them.
 */
async function openPhone(of: Device, user: User) {
  const app = await of.open()
  app.signIn(await user.signIn())
  const { useWorkspaceStore } = await import('@/marlo/store/workspace')
  const { useFocusStore } = await import('@/marlo/store/focus')
  const travel = (network: string) => {
    of.line.network = network
    app.networkChanged()
  }
  // Sends up to three rounds, so a change still waiting after the first gets two more. It then
  // requires an empty queue without failed changes, so a test stops here if something is stuck.
  async function arrive() {
    travel('wifi')
    for (let i = 0; i < 3; i++) await app.sendAll()
    expect([app.queue().failedChanges, app.queue().totalCount]).toEqual([[], 0])
  }
  return { ...app, spaces: () => useWorkspaceStore(), focus: () => useFocusStore(), travel, arrive }
}
/** A phone and a tablet of one user. */
async function twoDevices() {
  // phone and tablet are the devices, whose line a test can disturb; app and other are what runs
  // on them, in that order.
  const user = await person()
  const [phone, tablet] = [await device('phone'), await device('tablet')]
  return { user, phone, tablet, app: await openPhone(phone, user), other: await openPhone(tablet, user) }
}
/**
 * Asks the server directly instead of going through a device, so no app learns of the removal from
 * its own store.
 */
async function emptyTrash(user: User) {
  for (const entry of await user.ask<Fields[]>('GET /tallora/trash'))
    await user.ask(`DELETE /tallora/trash/${entry.id}`)
}

type App = Awaited<ReturnType<typeof openPhone>>
/**
 * What the tablet does to the first task of the series, while the phone has ticked it offline and
 * gone on to the next. The keys complete the test names, and 'is deleted' also decides the
 * expected number of tasks.
 */
const onTablet: Record<string, (app: App, id: Id) => Promise<unknown>> = {
  'is deleted': (app, id) => app.todo().deleteTask(id),
  'repeats no more': (app, id) => app.todo().updateTask({ id, repeatType: taskRepeat.none }),
  async 'is ticked, and that taken back'(app, id) {
    await app.todo().toggleTaskComplete(id)
    await app.todo().toggleTaskComplete(id)
  },
}
test.each(Object.keys(onTablet))(
  'a note in the next task of a series stays, though the one before it %s elsewhere',
  async what => {
    const { user, app, other } = await twoDevices()
    const weekly = { title: '浇花', repeatType: taskRepeat.weekly, dueDate: '2027-01-04T09:00:00' }
    const { id } = (await app.todo().createTask(weekly))!
    await other.todo().fetchTaskList()
    app.travel('none')
    await app.todo().toggleTaskComplete(id)
    // Ticking the weekly task offline makes the phone create its successor at once, and that is
    // the one open task in its list. The session and the note below hang on a task the server has
    // not heard of yet.
    const next = app.todo().taskList.find(task => !task.completed)!
    const session = (await app.focus().startNewSession({ taskId: next.id, taskTitle: next.title }))!
    await app.focus().completeFocusSession(session.id)
    await app.todo().updateTask({ id: next.id, description: '先松土' })
    // Puts a clear gap between the phone's writes and the tablet's, so that the tablet's change is
    // the later one.
    await pause(50)
    await onTablet[what]!(other, id)

    await app.arrive()
    const tasks = await user.list<Fields>('task')
    // Found by its note and not by next.id, since the task that carries the note in the end need
    // not have the id the phone gave it. The session has to point to that same task.
    const noted = tasks.find(({ description }) => description === '先松土')
    expect(noted).toMatchObject({ title: '浇花', repeatType: taskRepeat.none, status: 0 })
    expect(await user.list('focus-session')).toMatchObject([{ taskId: noted!.id, taskTitle: '浇花', status: 3 }])
    // After a deletion the noted task is alone; otherwise the first task is still there beside it,
    // which makes two.
    expect(tasks).toHaveLength(what === 'is deleted' ? 1 : 2)
  },
)

test('what only names a task that was never made stays, without it; a tick in that goes', async () => {
  const { user, app, other } = await twoDevices()
  const daily = { title: '浇花', repeatType: taskRepeat.daily, dueDate: '2027-01-04T09:00:00' }
  const { id } = (await app.todo().createTask(daily))!
  await other.todo().fetchTaskList()
  app.travel('none')
  await app.todo().toggleTaskComplete(id)
  const next = app.todo().taskList.find(task => !task.completed)!
  await app.focus().startNewSession({ taskId: next.id, taskTitle: next.title, notes: '听雨' })
  // Unlike the noted task in the test above, this one gets a tick and no text. That does not save
  // it: the task list ends empty, and the session keeps its title and notes with taskId null.
  await app.todo().toggleTaskComplete(next.id)
  await other.todo().deleteTask(id)
  await app.arrive()
  expect(await user.tasks()).toEqual([])
  expect(await user.list('focus-session')).toMatchObject([{ taskId: null, taskTitle: '浇花', notes: '听雨' }])
})

/** What happened to the page, or to its space, when the phone comes out of its tunnel. */
const losses: Record<string, { kind: 'page' | 'workspace'; isRenamed?: true; isForGood?: true }> = {
  'was renamed by both, and deleted': { kind: 'page', isRenamed: true },
  'is removed for good': { kind: 'page', isForGood: true },
  'is removed for good with its space': { kind: 'workspace', isForGood: true },
}
test.each(Object.keys(losses))('new lines bring back their page, which %s elsewhere', async what => {
  const { user, phone, app, other } = await twoDevices()
  const { kind, isRenamed, isForGood } = losses[what]!
  const space = (await app.spaces().createWorkspace({ name: '家' }))!
  const page = (await app.spaces().createPage({ workspaceId: space.id, title: '菜谱' }))!
  // The phone does not touch this line offline, so it shows what becomes of text that nobody
  // rewrote: it returns from the trash, but not after a removal for good.
  await app.spaces().createBlock({ pageId: page.id, content: '番茄' })
  const line = (await app.spaces().createBlock({ pageId: page.id, content: '土豆' }))!
  for (const each of [app, other]) await each.spaces().openAll()

  app.travel('none')
  await app.spaces().updateBlock({ id: line.id, content: '两个土豆' })
  if (isRenamed) await app.spaces().updatePage({ id: page.id, title: '旧菜谱' })
  // The phone's rename comes before the pause and the tablet's after it, so the tablet's title is
  // the later one and is expected to win.
  await pause(50)
  await app.spaces().createBlock({ pageId: page.id, content: '鸡蛋' })
  if (isRenamed) await other.spaces().updatePage({ id: page.id, title: '新菜谱' })
  if (kind === 'page') await other.spaces().deletePage(page.id)
  else await other.spaces().deleteWorkspace(space.id)
  if (isForGood) await emptyTrash(user)

  // the phone is started anew, and hears of it before its own line is sent
  phone.line.fate = call => (call.includes('/list') ? 'arrives' : 'is lost')
  // The same device is opened again, so the unsent lines must come from what it stored and not
  // from the first app's memory. While lists arrive and other calls are lost, openAll learns that
  // the page is gone with the lines still waiting.
  const later = await openPhone(phone, user)
  later.travel('wifi')
  await later.spaces().openAll()
  phone.line.fate = () => 'arrives'
  await later.arrive()
  const title = isRenamed ? '新菜谱' : '菜谱'
  const [now, ...more] = await user.list<Fields>('page')
  expect([now, more]).toMatchObject([{ title }, []])
  // The ids are compared with each other and not with space.id or page.id, so records that come
  // back may have new ones.
  expect(await user.list('workspace')).toMatchObject([{ id: now!.workspaceId, name: '家' }])
  const lines = (await user.list<Fields>('block')).map(({ pageId, content }) => [pageId, content])
  // what he had removed for good stays away
  const all = ['两个土豆', '鸡蛋', ...(isForGood ? [] : ['番茄'])]
  // Both sides are sorted because order does not matter here. A removal for good leaves two lines,
  // the renamed page three.
  expect(lines.sort()).toEqual(all.map(content => [now!.id, content]).sort())
  // Both devices must end with a single page holding all the lines, with no copy of the old page
  // left beside it.
  await Promise.all([later, other].map(each => each.spaces().openAll()))
  for (const each of [later, other])
    expect(each.spaces().pageList.map(page => [page.title, each.spaces().blocksByPage(page.id).length])).toEqual([
      [title, lines.length],
    ])
})

test('what he deletes himself stays deleted, with a line of it that comes late', async () => {
  const { user, phone, app } = await twoDevices()
  const space = (await app.spaces().createWorkspace({ name: '家' }))!
  const page = (await app.spaces().createPage({ workspaceId: space.id, title: '菜谱' }))!
  const line = (await app.spaces().createBlock({ pageId: page.id, content: '番茄' }))!
  // Holds back the two calls whose body has the new or the changed text, while the deletion
  // passes. So the server hears of the deletion first, though it was made last.
  phone.line.fate = (_call, body) => (/鸡蛋|两个/.test(body) ? 'meets trouble' : 'arrives')
  await app.spaces().createBlock({ pageId: page.id, content: '鸡蛋' })
  await app.spaces().updateBlock({ id: line.id, content: '两个番茄' })
  await app.spaces().deletePage(page.id)
  await app.sendAll()
  phone.line.fate = () => 'arrives'
  await app.arrive()
  expect(await user.list('page')).toEqual([])
  const [entry] = await user.ask<Fields[]>('GET /tallora/trash')
  // Restoring the page shows that the late lines were not dropped: they were stored with the
  // deleted page and return with it.
  await user.ask(`POST /tallora/trash/restore/${fieldsOf(entry).id}`)
  expect((await user.list<Fields>('block')).map(({ content }) => content)).toEqual(['鸡蛋', '两个番茄'])
})

const saved = '离线时的更改都已保存'
const kept = '另一台设备刚改过它，已为你保留'
/** What the server has noted of such ends, by whose name. */
const notedOf = async (user: User) =>
  (await user.list<Fields>('notification')).map(({ title, content }) => [title, content])

/** What the phone does to the page or the task in a tunnel, while the tablet deletes that in another one. */
const doings: Record<string, { isText: boolean; act(app: App, page: Id, task: Id): Promise<unknown> }> = {
  'a new line': { isText: true, act: (app, pageId) => app.spaces().createBlock({ pageId, content: '鸡蛋' }) },
  'a longer line': {
    isText: true,
    act: (app, page) => app.spaces().updateBlock({ id: app.spaces().blocksByPage(page)[0]!.id, content: '两个番茄' }),
  },
  'a ticked line': {
    isText: false,
    act: (app, page) => app.spaces().toggleTodoChecked(app.spaces().blocksByPage(page)[0]!.id, true),
  },
  'a new step': {
    isText: true,
    // subtasks is written as a whole list, so the steps already there go in front of the new one.
    act: (app, _page, id) =>
      app.todo().updateTask({ id, subtasks: [...app.todo().findTask(id)!.subtasks, { title: '鸡蛋' }] }),
  },
  'a ticked step': {
    isText: false,
    act: (app, _page, id) =>
      app.todo().updateTask({
        id,
        subtasks: app
          .todo()
          .findTask(id)!
          .subtasks.map(step => ({ ...step, completed: true })),
      }),
  },
}
// Every doing runs twice: with 'first' the server hears the phone before the tablet's deletion,
// with 'last' after it.
test.each(
  Object.keys(doings).flatMap(what => [
    [what, 'first'],
    [what, 'last'],
  ]),
)('a deletion knows nothing of %s that is heard %s', async (what, when) => {
  const { user, tablet, app, other } = await twoDevices()
  const { isText, act } = doings[what!]!
  const space = (await app.spaces().createWorkspace({ name: '家' }))!
  const page = (await app.spaces().createPage({ workspaceId: space.id, title: '菜谱' }))!
  await app.spaces().createBlock({ pageId: page.id, content: '番茄', blockType: 'todo' })
  const task = (await app.todo().createTask({ title: '菜谱', subtasks: [{ title: '番茄' }] }))!
  for (const each of [app, other]) await Promise.all([each.spaces().openAll(), each.todo().fetchTaskList()])
  for (const each of [app, other]) {
    // Emptied in place, so that app.told stays the same array and later holds just the messages
    // from after the preparation.
    each.told.length = 0
    each.travel('none')
  }
  await act(app, page.id, task.id)
  const isPage = what!.endsWith('line')
  await (isPage ? other.spaces().deletePage(page.id) : other.todo().deleteTask(task.id))
  if (when === 'first') {
    await app.arrive()
    // the refusal gets lost, and the deletion comes again
    tablet.line.fate = call => (call.includes('/delete') ? 'loses its answer' : 'arrives')
    other.travel('wifi')
    // sendAll and not arrive, because the deletion whose answer was lost may still be queued, and
    // arrive demands an empty queue.
    await other.sendAll()
    tablet.line.fate = () => 'arrives'
  }
  await other.arrive()
  await app.arrive()

  expect(await user.list(isPage ? 'page' : 'task')).toHaveLength(isText ? 1 : 0)
  if (isText) expect(JSON.stringify(await user.list(isPage ? 'block' : 'task'))).toMatch(/鸡蛋|两个番茄/)
  // A deletion is refused only if the text was there before it. If the deletion came first, it
  // went through and the text brought the record back later, so the tablet hears nothing but that
  // its changes are saved.
  const isKept = isText && when === 'first'
  expect([app.told, other.told]).toEqual([[saved], [isKept ? `“菜谱”：${kept}` : saved]])
  // One note, although the deletion was sent twice.
  expect(await notedOf(user)).toEqual(isKept ? [['“菜谱”没有删除', kept]] : [])
  // now he has read it
  if (!isKept) return
  // The same deletion now succeeds, since the tablet has been told of the text it had not seen.
  await (isPage ? other.spaces().deletePage(page.id) : other.todo().deleteTask(task.id))
  expect(await user.list(isPage ? 'page' : 'task')).toEqual([])
})

test('what another device added stays unread, though this one’s own change was merged with it', async () => {
  const { user, app, other } = await twoDevices()
  const { id } = (await app.todo().createTask({ title: '买菜', subtasks: [{ title: '番茄' }] }))!
  await other.todo().fetchTaskList()
  const add = (each: App, title: string) =>
    each.todo().updateTask({ id, subtasks: [...each.todo().findTask(id)!.subtasks, { title }] })
  await add(app, '鸡蛋')
  // The tablet has not fetched since the phone's step, so its list is 番茄 and 葱. Its later deletion
  // therefore cannot cover 鸡蛋, and the task stays.
  await add(other, '葱')
  await other.todo().deleteTask(id)
  expect((await user.list<Fields>('task')).map(({ subtasks }) => JSON.stringify(subtasks))).toEqual([
    expect.stringContaining('鸡蛋'),
  ])
})

test('who brings back an earlier version of what he deleted with others finds the last one in the history', async () => {
  const user = await person()
  const app = await openPhone(await device('phone'), user)
  const { useVersionHistoryStore } = await import('@/marlo/store/version-history')
  const { writeAll } = await import('@/marlo/offline/write')
  const { id } = (await app.memos().createMemo({ title: '船', content: '九点' }))!
  await app.memos().updateMemo({ id, content: '十点', tags: ['海'] })
  await writeAll(app.memos().memoList, memo => app.memos().deleteMemo(memo.id))
  await app.arrive()
  app.told.length = 0
  const history = useVersionHistoryStore()
  await history.openVersions('memos')
  await history.restoreVersion(history.findVersions('memos', id)[0]!)
  await app.memos().fetchMemoList()
  // The tag was added together with 十点, yet it is still there: restoring puts back the earlier
  // content without undoing the tags.
  expect(await user.list('memo')).toMatchObject([{ content: '九点', tags: '海' }])
  expect(history.findVersions('memos', id).map(({ snapshotData }) => snapshotData.content)).toContain('十点')
  expect(app.told).toEqual(['更新成功'])
})

test('a text that gave way brings its whole record back, though that was removed for good elsewhere', async () => {
  const { user, app, other } = await twoDevices()
  const reader = await openPhone(await device('reader'), user)
  const { useVersionHistoryStore } = await import('@/marlo/store/version-history')
  const { id } = (await app.memos().createMemo({ title: '船', content: '九点' }))!
  await other.memos().fetchMemoList()
  await app.memos().updateMemo({ id, content: '十点' })
  // The tablet still knows 九点 when it writes 十一点, so 十点 gives way and becomes the version the
  // reader picks up below.
  await other.memos().updateMemo({ id, content: '十一点' })
  await reader.memos().fetchMemoList()
  const history = useVersionHistoryStore()
  const [replaced] = history.findVersions('memos', id)
  // The phone reads 十一点 before it deletes, so the deletion is not held back by unread text.
  await app.memos().fetchMemoList()
  await app.memos().deleteMemo(id)
  await emptyTrash(user)
  // The reader has not heard of the removal. The expected title 船 shows that more than the
  // replaced content returns.
  await history.restoreVersion(replaced!)
  await reader.arrive()
  expect(await user.list('memo')).toMatchObject([{ title: '船', content: '十点' }])
})

test('who has made a page, and was never told of its lines, deletes none that another device wrote there', async () => {
  const { user, app, other } = await twoDevices()
  const space = (await app.spaces().createWorkspace({ name: '家' }))!
  const page = (await app.spaces().createPage({ workspaceId: space.id, title: '菜谱' }))!
  await other.spaces().openAll()
  await other.spaces().createBlock({ pageId: page.id, content: '鸡蛋' })
  // The phone has not loaded the page's lines since the tablet wrote there, so its deletion must
  // leave that line alone.
  await app.spaces().deletePage(page.id)
  expect(await user.list('block')).toMatchObject([{ content: '鸡蛋' }])
})

test.each(['first', 'last'])(
  'a text that another has taken the place of is not deleted unread, heard %s',
  async when => {
    const { user, app, other } = await twoDevices()
    const { id } = (await app.todo().createTask({ title: '浇花' }))!
    await other.todo().fetchTaskList()
    for (const each of [app, other]) each.travel('none')
    await app.todo().updateTask({ id, title: '松土' })
    await pause(50)
    await other.todo().updateTask({ id, title: '晚上浇花' })
    await other.todo().deleteTask(id)
    for (const each of when === 'first' ? [app, other] : [other, app]) await each.arrive()
    // The later title stands and the earlier one is kept under replaced, whichever device is heard
    // first. The tablet had not seen 松土 when it deleted, so the task remains until it has fetched
    // and deletes again.
    expect(await user.tasks()).toMatchObject([{ title: '晚上浇花', replaced: [{ text: '松土' }] }])
    // now he could read it
    await other.todo().fetchTaskList()
    await other.todo().deleteTask(id)
    expect(await user.tasks()).toEqual([])
  },
)
