/*
 * Tests bringing records back from a device's copy. A test lists what an account has, deletes or
 * changes some of it, sends the list to the restore route and compares what the account holds
 * afterwards. The answer tells how many were restored and names those refused, those that differ
 * from what is there, and those whose files are lost. Many tests send the same records twice,
 * since a repeat must bring back nothing more. Tests that depend on fresh ids, on another server
 * or on a limit of room start servers of their own.
 */
import { expect, test } from 'vitest'
import { mostBreaks } from '#core/focus'
import { declaredKinds } from '#core/kinds'
import { themes as usualThemes } from '#core/theme'
import type { Fields } from '#core/value'
import { startServer, withoutIds } from '../testing'

const { person } = await startServer()
type Person = Awaited<ReturnType<typeof person>>

/**
 * The route answers with the latest first; turned round, the records stand in the order of making,
 * which lets the tests take them apart by position.
 */
const listOf = async (user: Person, kind: string) => (await user<Fields[]>(`GET /tallora/${kind}/list`)).data.reverse()
const restore = async (user: Person, dataType: string, records: unknown[]) =>
  (await user<{ restored: number }>('POST /tallora/backup/restore', { dataType, records })).data.restored

test('what was deleted comes back once, from the trash or anew, and what is there stays as it is', async () => {
  const user = await person()
  // The fixed time and priority are checked again on the task that is made anew.
  for (const title of ['留下', '进回收站', '永久删除', '子任务'])
    await user('POST /tallora/task/create', { title, priority: 2, createTime: '2026-01-02T08:00:00' })
  const [kept, binned, lost, part] = await listOf(user, 'task')
  await user('PUT /tallora/task/update', { id: part!.id, parentId: lost!.id })
  // Listed a second time because the first list was read before the subtask had its parent.
  const backup = await listOf(user, 'task')

  // Changed after the copy was taken: restoring must leave this title alone.
  await user('PUT /tallora/task/update', { id: kept!.id, title: '改过' })
  for (const task of [binned, lost, part]) await user(`DELETE /tallora/task/delete?id=${task!.id}`)
  const { data: bin } = await user<Fields[]>('GET /tallora/trash')
  // All but one are removed from the trash too, so one task has to come back out of the trash and
  // two have to be made anew.
  for (const { id, dataTitle } of bin) if (dataTitle !== '进回收站') await user(`DELETE /tallora/trash/${id}`)

  expect([await restore(user, 'task', backup), await restore(user, 'task', backup)]).toEqual([3, 0])
  const tasks = await listOf(user, 'task')
  expect(tasks.map(task => task.title)).toEqual(['改过', '进回收站', '永久删除', '子任务'])
  expect(tasks[2]).toMatchObject({ priority: 2, createTime: '2026-01-02T08:00:00' })
  // A parent that is made anew need not have the id that the copy names; the subtask has to follow
  // it to the one it has now.
  expect(tasks[3]!.parentId).toBe(tasks[2]!.id)

  // made anew, deleted again and asked for a third time
  await user(`DELETE /tallora/task/delete?id=${tasks[2]!.id}`)
  // It is the remade task that comes back, so there are four tasks and not five.
  expect(await restore(user, 'task', backup)).toBe(1)
  expect(await listOf(user, 'task')).toHaveLength(4)
})

test('a server that was itself put back, and gives out the same ids again, is told once too', async () => {
  // A server of its own, on which the ids 1 and 2 have not been given out yet, so the restored
  // tasks can get the very ids that the copy names.
  const { person } = await startServer()
  const user = await person()
  const backup = [1, 2].map(id => ({ id, title: `事项${id}` }))
  expect([await restore(user, 'task', backup), await restore(user, 'task', backup)]).toEqual([2, 0])
})

test('encrypted records and rules come back too', async () => {
  const user = await person()
  await user('POST /tallora/period/create', { startDate: '2026-03-01', cycle: 28 })
  await user('POST /tallora/automation-rule/create', { name: '归档', trigger: 'task_completed', actions: '[]' })
  // The first name is the `dataType` that restoring takes, the second the part of the path.
  for (const [kind, path] of [
    ['period', 'period'],
    ['automationRule', 'automation-rule'],
  ] as const) {
    const backup = await listOf(user, path)
    await user(`DELETE /tallora/${path}/delete?id=${backup[0]!.id}`)
    expect([await restore(user, kind, backup), await restore(user, kind, backup)]).toEqual([1, 0])
    expect(await listOf(user, path)).toHaveLength(1)
  }
})

const colors = JSON.stringify(usualThemes.dark.colors)

/**
 * Kinds whose path differs from their name; `pathOf` uses others as they stand.
 */
const paths: Record<string, string> = {
  accountWallet: 'wallet',
  accountCategory: 'account/category',
  accountBudget: 'account/budget',
  focus: 'focus-session',
  habit: 'plugin/habit',
  habitCheckIn: 'plugin/habit/checkin',
  fiveYearPlan: 'plan/five-year',
  dashboard: 'dashboard/custom',
}
const pathOf = (kind: string) => paths[kind] ?? kind
/** One of each kind, tied to one another, with what only the server writes. */
async function fill(user: Person) {
  const make = async (kind: string, record: object) =>
    (await user<number>(`POST /tallora/${pathOf(kind)}/create`, record)).data
  const taskId = await make('task', { title: '写信', priority: 2, dueDate: '2027-01-01T09:00:00', repeatType: 1 })
  await make('task', { title: '买邮票', parentId: taskId })
  const goalId = await make('goal', { title: '跑步', targetValue: 2 })
  await user(`POST /tallora/goal/checkin?goalId=${goalId}`)
  // The goal's id sits inside a JSON text here, so restoring has to translate ids in settings as
  // well as in plain fields.
  const habitId = await make('habit', { title: '读书', triggerType: 4, triggerConfig: `{"goalId":${goalId}}` })
  await make('habitCheckIn', { habitId, day: '2027-01-02', mood: 6 })
  const session = await make('focus', { taskId, plannedDuration: 25 })
  // Started and cancelled through the server, so the copy holds a session with a past and not
  // merely a planned one.
  for (const move of ['start', 'cancel']) await user(`PUT /tallora/focus-session/${move}?id=${session}`)
  await user(`PUT /tallora/task/status?id=${taskId}&status=2`)
  const courseId = await make('schedule', { courseName: '高数' })
  await make('assignment', { title: '习题', courseId })
  const category = await make('accountCategory', { name: '宠物' })
  const walletId = await make('accountWallet', { name: '零钱', type: 'other' })
  await make('account', { amount: 12.5, walletId, categoryId: category, accountDate: '2027-01-03' })
  const [first] = await listOf(user, 'account/category')
  await make('account', { amount: 3, categoryId: first!.id, accountDate: '2027-01-02' })
  // The rename has to fall in a later second than the making of the category, or the two times
  // could look the same.
  await new Promise(resolve => setTimeout(resolve, 1000)) // records tell their times to the second
  await user('PUT /tallora/account/category/update', { id: first!.id, name: '改过' })
  await make('accountBudget', { year: 2027, month: 1, categoryId: category, amount: 100 })
  await make('period', { startDate: '2026-12-01', symptoms: '{"symptoms":["头痛"]}' })
  await make('semester', { name: '大一', isCurrent: true })
  await make('dashboard', { name: '生活', widgets: [{ widgetId: 'pie-expense', size: 'full' }] })
  const workspaceId = await make('workspace', { name: '旅行' })
  const pageId = await make('page', { workspaceId, title: '清单' })
  // The next block hangs under this one, so blocks are tied to one another and not only to their
  // page.
  const parentBlockId = await make('block', { pageId, blockType: 'toggle', content: '衣服' })
  await make('block', { pageId, parentBlockId, blockType: 'todo', content: '雨衣', isChecked: true })
  // the others, a new one too, need no more than a title
  for (const kind of declaredKinds.keys())
    if (!(await listOf(user, pathOf(kind))).length) await make(kind, { title: kind, examDate: '2027-01-09' })
}
/**
 * Everything an account has, by kind and without ids, so that accounts whose ids differ can be
 * compared.
 */
async function readable(user: Person) {
  const lists = [...declaredKinds.keys()].map(async kind => [kind, await listOf(user, pathOf(kind))] as const)
  return withoutIds(Object.fromEntries(await Promise.all(lists)))
}

test('an account with every kind in it comes back whole in an empty one of another server, whose ids are the same', async () => {
  // Both servers count their ids alike, so an id from the first may belong to a different record
  // in the second.
  const [user, other] = [await person(), await (await startServer()).person()]
  await fill(user)
  const before = await readable(user)
  const names = [...declaredKinds.keys()]
  // Guards the comparison below: a kind that `fill` left empty would come out equal without
  // proving anything.
  expect(names.filter(kind => !before[kind]?.length)).toEqual([])
  const last = ['habit', 'habitCheckIn'] // a part needs its whole, and settings what they name
  const order = [...names.filter(kind => !last.includes(kind)).reverse(), ...last]
  // Goes through the whole order twice. In the first round a record may arrive before the one it
  // names; the second gives it another chance and must neither be refused nor double anything.
  for (const kind of [...order, ...order]) {
    // `account` tells that the ids are those of another account, so they aren't matched with
    // records that happen to have the same ones here.
    const body = { dataType: kind, account: 'another one', records: await listOf(user, pathOf(kind)) }
    expect(await other('POST /tallora/backup/restore', body)).toMatchObject({ code: 0, data: { refused: [] } })
  }
  expect(await readable(other)).toEqual(before)
  // Sent once more, every kind must count as unchanged: a restored record may not seem to differ
  // from the copy it came from.
  for (const kind of order) {
    const body = { dataType: kind, account: 'another one', records: await listOf(user, pathOf(kind)) }
    expect([kind, (await other<Fields>('POST /tallora/backup/restore', body)).data.differing]).toEqual([kind, []])
  }
})

test('what was changed since is told, and gives way only when that is wanted: its text stays beside it', async () => {
  const user = await person()
  const { data: id } = await user<number>('POST /tallora/memo/create', { title: '清单', content: '旧', tags: '家' })
  const { data: template } = await user<number>('POST /tallora/task-template/create', { title: '打扫' })
  // Both copies are taken before the changes, so each holds the older state.
  const backup = { memo: await listOf(user, 'memo'), taskTemplate: await listOf(user, 'task-template') }
  await user('PUT /tallora/memo/update', { id, content: '新' })
  await user('PUT /tallora/task-template/update', { id: template, title: '洗衣' })
  const bring = async (dataType: keyof typeof backup, isOver = false) =>
    (await user('POST /tallora/backup/restore', { dataType, records: backup[dataType], isOver })).data

  for (const [kind, record] of [
    ['memo', id],
    ['taskTemplate', template],
  ] as const) {
    // Three steps for each kind: the difference is only told, then the copy replaces the record
    // because `isOver` asks for it, and after that nothing differs any more.
    expect(await bring(kind)).toMatchObject({ restored: 0, differing: [record] })
    expect(await bring(kind, true)).toMatchObject({ restored: 1, differing: [] })
    expect(await bring(kind)).toMatchObject({ restored: 0, differing: [] })
  }
  // Only the content had changed, so only that is kept in `replaced`: the newer text that had to
  // give way.
  expect(await listOf(user, 'memo')).toMatchObject([{ content: '旧', replaced: [{ field: 'content', text: '新' }] }])
  expect(await listOf(user, 'task-template')).toMatchObject([{ title: '打扫' }])
})

test('pictures outlive the account that they came from; what had gone before is named', async () => {
  const { app, person } = await startServer()
  const [old, early, late] = [await person(), await person(), await person()]
  const header = { 'content-type': 'multipart/form-data; boundary=x' }
  // The smallest form that passes for an upload: one file, holding nothing but the signature that
  // a GIF begins with.
  const form = '--x\r\nContent-Disposition: form-data; name="file"; filename="a"\r\n\r\nGIF89a\r\n--x--\r\n'
  const { data: picture } = await old<string>('POST /infra/file/upload', Buffer.from(form), header)
  // Names the same picture twice, to see that restoring makes one copy of it and not two.
  await old('POST /tallora/diary/create', {
    title: '海边',
    diaryDate: '2027-01-01',
    imageUrls: `${picture},${picture}`,
  })
  // Read while the first account still exists; the copy itself outlives it.
  const body = { dataType: 'diary', account: 'old', records: await listOf(old, 'diary') }
  const bring = async (user: Person) => (await user('POST /tallora/backup/restore', body)).data

  // Brought over while the original file is still there, so nothing is lost, and the second time
  // there is nothing left to restore.
  for (const restored of [1, 0]) expect(await bring(early)).toMatchObject({ restored, lost: [], differing: [] })
  await old('DELETE /member/user/delete', { password: '1234' })
  const [diary] = await listOf(early, 'diary')
  const [copy = '', same] = String(diary!.imageUrls).split(',')
  // Both places name the same new file, which is not the original; so it survives when the first
  // account is deleted.
  expect([copy === same, copy === picture]).toEqual([true, false])
  expect([(await app.inject(copy)).body, (await app.inject(picture)).statusCode]).toEqual(['GIF89a', 404])

  const lost = [{ title: '海边', msg: '原来的文件已经删除' }]
  // The original is gone by now. The diary comes back all the same with the loss named, and a
  // repeat, which restores nothing, names it again.
  for (const restored of [1, 0]) expect(await bring(late)).toMatchObject({ restored, lost, differing: [] })
})

test('one that is refused stops none of the others, and what is lost for good keeps its id', async () => {
  const user = await person()
  const { data: id } = await user<number>('POST /tallora/goal/create', { title: '跑步' })
  const backup = await listOf(user, 'goal')
  await user(`DELETE /tallora/goal/delete?id=${id}`)
  const { data: bin } = await user<Fields[]>('GET /tallora/trash')
  await user(`DELETE /tallora/trash/${bin[0]!.id}`)
  // The two bad records stand in front, so the good one behind them shows that a refusal doesn't
  // end the run.
  const records = [{ id: 5000, title: '' }, { id: 5001, title: 'x'.repeat(300) }, ...backup]
  const { data } = await user('POST /tallora/backup/restore', { dataType: 'goal', records })
  expect(data).toMatchObject({
    restored: 1,
    refused: [
      { id: 5000, msg: '请填写标题' },
      { id: 5001, msg: '标题最多 200 个字' },
    ],
  })
  // Even after the trash was emptied, the goal gets back the id it had, as it returns to its own
  // account.
  expect(await listOf(user, 'goal')).toMatchObject([{ id, title: '跑步' }])
})

test('nobody brings back what is not his, nor records that devices keep no copy of', async () => {
  const [user, other] = [await person(), await person()]
  await user('POST /tallora/memo/create', { title: '秘密' })
  const backup = await listOf(user, 'memo')
  await user(`DELETE /tallora/memo/delete?id=${backup[0]!.id}`)
  // The id is that of someone else's deleted memo. It counts as an unknown one: the sender gets a
  // new memo with an empty title and nothing of the other's text, and the owner's stays deleted.
  expect(await restore(other, 'memo', [{ id: backup[0]!.id }])).toBe(1)
  expect(await listOf(other, 'memo')).toMatchObject([{ title: '' }])
  expect(await listOf(user, 'memo')).toEqual([])
  expect((await user('POST /tallora/backup/restore', { dataType: 'session', records: [{}] })).code).not.toBe(0)
  // The family belongs to where the record came from, so the task arrives without one.
  const shared = { id: 5, title: '买菜', familyId: 7 }
  await other('POST /tallora/backup/restore', { dataType: 'task', account: 'another one', records: [shared] })
  expect(await listOf(other, 'task')).toMatchObject([{ title: '买菜', familyId: null }])
  // A template may come back as public, but the mark of a system one is not taken from what a
  // device sends: it shows in the first list and not in the second.
  const official = { id: 6, name: '官方模板', isPublic: true, isSystem: true }
  await other('POST /tallora/backup/restore', { dataType: 'smartTemplate', records: [official] })
  expect((await other<Fields[]>('GET /tallora/smart-template/public')).data.map(({ name }) => name)).toContain(
    '官方模板',
  )
  expect((await other<Fields[]>('GET /tallora/smart-template/system')).data.map(({ name }) => name)).not.toContain(
    '官方模板',
  )
})

test('what no page could make is refused whole and named, and the rest comes back', async () => {
  const user = await person()
  const bring = async (dataType: string, records: object[]) =>
    (await user('POST /tallora/backup/restore', { dataType, records })).data
  // Exactly as many breaks as are allowed. The session with twice that is refused whole, not cut
  // down to the limit, and the one with this many comes back.
  const breaks = Array(mostBreaks).fill({ startTime: '2027-01-01T08:00:00', duration: 1 })
  const sessions = [
    { id: 5000, breaks: [...breaks, ...breaks] },
    { id: 5001, breaks },
  ]
  expect(await bring('focus', sessions)).toMatchObject({
    restored: 1,
    refused: [{ id: 5000, msg: `暂停记录最多 ${mostBreaks} 项` }],
  })
  // The hexadecimal digit of `i`, sixteen times over, gives each theme a code of its own: 10
  // becomes a row of sixteen a's.
  const theme = (i: number) => ({ id: 5000 + i, name: `${i}`, themeCode: `theme_${i.toString(16).repeat(16)}`, colors })
  const themes = Array.from({ length: 12 }, (_, i) => theme(i))
  const full = { msg: '这类记录最多 10 条，请先删除一些' }
  // Twelve are sent where ten have room: the first ten go in, in the order sent, and 5010 and 5011
  // are named as refused.
  expect(await bring('customTheme', themes)).toMatchObject({
    restored: 10,
    refused: [
      { id: 5010, ...full },
      { id: 5011, ...full },
    ],
  })
})

test('an account comes back whole in another one, however full it is; in a smaller one as far as there is room', async () => {
  // The room is in megabytes, as the refusal below words it: two accounts of the same size and one
  // of half that.
  const people = [0.2, 0.2, 0.1].map(async recordRoom => (await startServer({ recordRoom })).person())
  const [user, other, small] = (await Promise.all(people)) as [Person, Person, Person]
  const write = () => user('POST /tallora/memo/create', { title: '买菜', content: 'x'.repeat(100) })
  // Writes until the server refuses, which leaves the account as full as it can get with memos of
  // this size.
  while ((await write()).code === 0);
  const memos = await listOf(user, 'memo')
  const refusedBy = async (user: Person) => {
    const refused: unknown[] = []
    // Sent in lots of 50; 230 memos, say, would take five calls, the last with 30.
    for (let i = 0; i < memos.length; i += 50) {
      const body = { dataType: 'memo', account: 'another one', records: memos.slice(i, i + 50) }
      refused.push(...(await user<{ refused: Fields[] }>('POST /tallora/backup/restore', body)).data.refused)
    }
    return refused
  }
  // Makes sure that there are more than four lots, so later ones meet an account that is already
  // filling up.
  expect(memos.length).toBeGreaterThan(200)
  // The other account has the same room, so a full one must fit into it without a single refusal.
  expect(await refusedBy(other)).toEqual([])
  const refused = await refusedBy(small)
  expect(refused[0]).toEqual({ id: expect.any(Number), msg: '你的记录已占满 0.1 MB，请先删除一些，并清空回收站' })
  // Refused and restored add up to what was sent: no memo goes missing without being named.
  expect(refused.length + (await listOf(small, 'memo')).length).toBe(memos.length)
})
