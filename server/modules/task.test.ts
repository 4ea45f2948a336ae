/*
 * Tests tasks through the server's routes, as several devices and persons would use them: making
 * and changing them, ticking, series, dependencies, templates, the trash, and changes that meet on
 * two devices. `make` sends what a page's form holds, and `titles` reads the answers back. The
 * tests share one server and one clock that some of them move forward, so the times expected
 * further down depend on the order of the tests. Those that count or list tasks mostly take a new
 * person, while the others use `ann`.
 */
import { expect, test } from 'vitest'
import { buildTaskPayload, firstDue, firstScreen, normalizeTask, type Task } from '#core/task'
import { type Fields, fieldsOf } from '#core/value'
import { startServer } from '../testing'

let now = Date.parse('2027-01-01T01:00:00Z')
const { person } = await startServer({ clock: () => now })
const ann = await person()
const make = async (task: object, caller = ann) =>
  (await caller<number>('POST /tallora/task/create', buildTaskPayload(task))).data
/**
 * Takes routes that answer with one task as well as those that answer with a list.
 */
const titles = async (route: string, caller = ann) => {
  const { data } = await caller<unknown>(route)
  return (Array.isArray(data) ? data : [data]).map(task => fieldsOf(task).title)
}

test('a task comes back as it was sent, and keeps what an update leaves out', async () => {
  const range = { timeMode: 'range', endTime: '11:00' }
  const form = {
    title: '会议',
    description: '带资料',
    ...range,
    priority: 2,
    tags: ['工作', '学习'],
    dueDate: '2027-01-02T10:00:00',
    repeatType: 2,
    repeatWeekdays: [1, 3],
  }
  const id = await make(form)
  const subtasks = [{ title: '打印', completed: true, reminderTime: '2027-01-02T09:00:00' }]
  // Only the id and the subtasks are sent; the comparison below shows that title, tags and
  // repetition have stayed.
  expect((await ann('PUT /tallora/task/update', { id, subtasks })).code).toBe(0)
  const task = normalizeTask((await ann(`GET /tallora/task/detail?id=${id}`)).data)
  // The clock stands at 01:00 UTC, which the server tells as 09:00, the local time in China.
  expect(task).toMatchObject({ ...form, id, subtasks, status: 0, createTime: '2027-01-01T09:00:00' })
  // a whole page record sent back changes nothing
  await ann('PUT /tallora/task/update', buildTaskPayload(task))
  const again = normalizeTask((await ann(`GET /tallora/task/detail?id=${id}`)).data)
  // Only the version may differ, since even an update without a change may count as a write.
  expect(again).toEqual({ ...task, version: expect.any(Number) })
})

test('a device that holds no list yet gets a screen of what is due first, and how many are left for today', async () => {
  const ben = await person()
  // 1 January 2027 is a Friday, day 5, so this lesson is the one expected for today.
  await ben('POST /tallora/schedule/create', { courseName: '高数', weekDay: 5, startTime: '08:00', endTime: '09:40' })
  // Each entry is a due date and perhaps an end date. Two of them take in 1 January: the one due
  // then and the one that runs from 30 December up to it. The others ended the day before, fall on
  // the next day or have no date.
  const days = [['2027-01-01'], ['2026-12-30', '2027-01-01'], ['2026-12-30', '2026-12-31'], ['2027-01-02'], ['']]
  for (const [day, endDate = ''] of days)
    await make({ title: '今天？', dueDate: day && `${day}T20:00:00`, endDate }, ben)
  // Adds 18 tasks, of which every fifth has no date. The others are due from 28 January back to
  // the 20th, so the later they are made, the sooner they are due: number 1 on the 28th, number 17
  // on the 20th.
  for (let i = 0; i < 18; i++)
    await make({ title: `${i}`, ...(i % 5 && { dueDate: `2027-01-${28 - (i >> 1)}T08:00:00` }) }, ben)
  const { data: list } = await ben<Fields[]>('GET /tallora/task/list')
  // One task is done before the comparison, so the short list is checked against a full list that
  // holds a finished task too.
  await ben(`PUT /tallora/task/status?id=${list[0]!.id}&status=2`)
  // The expected screen is worked out from the full list with `firstDue`, so the server's own
  // answer has to agree with what a device would choose.
  const first = firstDue((await ben<Fields[]>('GET /tallora/task/list')).data)
  expect(first).toHaveLength(firstScreen)
  expect((await ben('GET /tallora/task/first')).data).toEqual({ list: first, tasksToday: 2, lessonsToday: 1 })
})

test('tasks are ticked one by one and together; the time stays', async () => {
  const [first, second] = [await make({ title: 'a' }), await make({ title: 'b' })]
  const detail = async (id: number) => (await ann(`GET /tallora/task/detail?id=${id}`)).data
  expect((await ann(`PUT /tallora/task/status?id=${first}&status=2`)).code).toBe(0)
  now += 3_600_000
  // The batch mixes a task that is done already, an id sent as text and one that no task has. None
  // of them makes it fail, and the first keeps its completion time from an hour earlier.
  expect((await ann('PUT /tallora/task/batch-complete', [first, String(second), 999])).code).toBe(0)
  expect(await detail(first)).toMatchObject({ status: 2, completeTime: '2027-01-01T09:00:00' })
  expect(await detail(second)).toMatchObject({ status: 2, completeTime: '2027-01-01T10:00:00' })
  expect(await titles('GET /tallora/task/list?status=2')).toEqual(['b', 'a'])
  await ann(`PUT /tallora/task/status?id=${first}&status=0`)
  // Taking the tick back clears the time as well; a later tick would set a new one.
  expect(await detail(first)).toMatchObject({ status: 0, completeTime: null })
  expect((await ann(`PUT /tallora/task/status?id=${first}&status=7`)).msg).toBe('状态不正确')
})

test('the tick of a repeating task makes the next one, in a batch too, and takes it along when it is taken back', async () => {
  const user = await person()
  const daily = { dueDate: '2027-01-01T08:00:00', repeatType: 1 }
  const [watering, letter] = [
    await make({ title: '浇花', ...daily }, user),
    await make({ title: '写信', ...daily }, user),
  ]
  // `next=temp_1` is the id that the device gives to the following task before the server has
  // answered. The task keeps it as `tempId`.
  const tick = async (id: unknown, status: number, headers = {}) =>
    (await user(`PUT /tallora/task/status?id=${id}&status=${status}&next=temp_1`, undefined, headers)).data
  const open = async () => (await user<object[]>('GET /tallora/task/list?status=0')).data

  const next = await tick(watering, 2)
  // The second tick finds the following task made already and answers with its id, so two devices
  // don't start two series.
  expect(await tick(watering, 2)).toBe(next) // another device
  expect(await open()).toMatchObject([
    { id: next, tempId: 'temp_1', title: '浇花', dueDate: '2027-01-02T08:00:00', repeatType: 1 },
    { id: letter },
  ])
  // Taking the tick back removes the following task altogether, without a trace in the trash, and
  // the first one gets its due date and repetition again.
  expect(await tick(watering, 0)).toBe(true)
  expect(await open()).toMatchObject([{ id: letter }, { id: watering, ...daily }])
  expect((await user('GET /tallora/trash')).data).toEqual([])

  // Both are four days late. Bread is ticked now, so its series skips the missed days and goes on
  // with 1 January.
  const late = { ...daily, dueDate: '2026-12-28T08:00:00' }
  const [bread, walk] = [await make({ title: '面包', ...late }, user), await make({ title: '散步', ...late }, user)]
  await user('PUT /tallora/task/batch-complete', [letter, watering, bread])
  // The tick was made four days ago and is only sent now. The day of the tick counts, so the next
  // one is due on 29 December, not today.
  await tick(walk, 2, { 'made-at': String(now - 4 * 24 * 3_600_000) }) // in time, without a network
  expect(await open()).toMatchObject([
    { title: '散步', dueDate: '2026-12-29T08:00:00' },
    { title: '浇花', dueDate: '2027-01-02T08:00:00' },
    { title: '写信', dueDate: '2027-01-02T08:00:00' },
    { title: '面包', dueDate: '2027-01-01T08:00:00' },
  ])
  // The repetition moves on to the following task. If the ticked one kept it, the series would go
  // on from two places.
  expect((await user(`GET /tallora/task/detail?id=${watering}`)).data).toMatchObject({ status: 2, repeatType: 0 })
})

test('one task waits for another, never in a circle', async () => {
  const [dig, plant, water] = [await make({ title: '挖' }), await make({ title: '种' }), await make({ title: '浇' })]
  const wait = (taskId: number, dependsOnTaskId: number) =>
    ann('POST /tallora/task-dependency/create', { taskId, dependsOnTaskId })
  const made = await wait(plant, dig)
  expect(made.data).toMatchObject({ taskId: plant, dependsOnTaskId: dig })
  // Asking for the same link again gives back the existing one instead of a second.
  expect((await wait(plant, dig)).data).toEqual(made.data)
  await wait(water, plant)
  // Water waits for plant and plant for dig, so dig waiting for water would close a circle of
  // three. The check has to follow the whole chain, not just the direct link.
  expect((await wait(dig, water)).msg).toBe('事项之间不能互相等待')
  expect((await wait(dig, dig)).msg).toBe('事项之间不能互相等待')
  expect((await ann(`GET /tallora/task-dependency/list?taskId=${plant}`)).data).toEqual([made.data])
  expect(await titles(`GET /tallora/task-dependency/blocking-tasks?taskId=${plant}`)).toEqual(['挖'])
  // The two routes look in opposite directions: `blocking-tasks` gives what this task waits for,
  // `dependencies` gives the tasks that wait for it.
  expect(await titles(`GET /tallora/task/dependencies?taskId=${plant}`)).toEqual(['浇'])
  const gone = `DELETE /tallora/task-dependency/delete?taskId=${plant}&dependsOnTaskId=${dig}` as const
  // The second deletion finds no link any more and is refused.
  expect([(await ann(gone)).code, (await ann(gone)).code]).toEqual([0, 400])
})

test('a template makes tasks, each with its own differences', async () => {
  const template = { title: '周报', priority: 1, tags: '工作', subtasks: [{ title: '汇总' }] }
  const { data: templateId } = await ann('POST /tallora/task-template/create', template)
  const applied = { templateId, title: '一月周报', dueDate: '2027-01-08T18:00:00' }
  const { data: task } = await ann('POST /tallora/task-template/apply', applied)
  const { templateId: _id, ...changes } = applied
  // What was sent along wins over the template, here the title and the due date. Priority, tags
  // and subtasks come from the template, and the task starts open.
  expect(task).toMatchObject({ ...changes, priority: 1, tags: '工作', status: 0, subtasks: [{ title: '汇总' }] })
  // The filter finds part of a title, so the template named 周报 would turn up here if it were kept
  // as a task.
  expect(await titles('GET /tallora/task/list?title=周报')).toEqual(['一月周报'])
})

test('a deleted task waits in the trash for 30 days and can come back', async () => {
  const user = await person()
  const [kept, lost] = [await make({ title: '留' }, user), await make({ title: '丢' }, user)]
  for (const id of [kept, lost]) await user(`DELETE /tallora/task/delete?id=${id}`)
  const { data: entries } = await user<{ id: number }[]>('GET /tallora/trash')
  // The last one deleted comes first. The clock stands at 10:00 because an earlier test has moved
  // it by an hour, and 30 days later is 31 January.
  expect(entries).toEqual([
    {
      id: expect.any(Number),
      dataType: 1,
      dataTitle: '丢',
      deletedAt: '2027-01-01T10:00:00',
      expiresAt: '2027-01-31T10:00:00',
    },
    expect.objectContaining({ dataTitle: '留' }),
  ])
  expect((await user('GET /tallora/trash/page?dataType=2')).data).toEqual({ list: [], total: 0 })
  // Somebody else's entry is answered as if it were gone, and it stays where it is for its owner.
  expect((await ann(`POST /tallora/trash/restore/${entries[1]?.id}`)).code).toBe(410)
  expect((await user(`POST /tallora/trash/restore/${entries[1]?.id}`)).code).toBe(0)
  expect((await user(`GET /tallora/task/detail?id=${kept}`)).data).toMatchObject({ title: '留' })
  // Cleaning up spares entries whose 30 days aren't over, so one is left. Only naming its id in
  // the batch removes it early.
  await user('DELETE /tallora/trash/cleanup')
  expect((await user<[]>('GET /tallora/trash')).data).toHaveLength(1)
  await user('DELETE /tallora/trash/batch', [entries[0]?.id])
  expect((await user('GET /tallora/trash')).data).toEqual([])
})

test('a device is told how new each kind of its records is', async () => {
  const user = await person()
  const version = async () => (await user<{ tasks: number }>('GET /tallora/sync/version')).data
  expect(await version()).toEqual({})
  const id = await make({ title: 'a' }, user)
  const { tasks } = await version()
  await user('PUT /tallora/task/update', { id, title: 'A' })
  // The clock doesn't move between the two writes, so the version has to grow without its help.
  expect((await version()).tasks).toBeGreaterThan(tasks)
})

test('a series goes on as somebody wants it who changed a task that was ticked elsewhere meanwhile', async () => {
  const user = await person()
  const task = { title: '浇花', description: '阳台', repeatType: 1, dueDate: '2027-01-01T08:00:00' }
  const id = await make(task, user)
  const { data: seen } = await user<{ version: number }>(`GET /tallora/task/detail?id=${id}`)
  // The tablet tells which version it last saw. The phone's ticks below come after that, so the
  // tablet's change is one made without knowing of them.
  const tablet = { 'device-id': 'tablet', 'seen-version': String(seen.version) }
  now += 1000
  // Each round ticks the one open task of the series: first that of 1 January, then that of the
  // 2nd, which leaves the 3rd open.
  for (const _day of [1, 2]) {
    const { data: open } = await user<{ id: number }[]>('GET /tallora/task/list?status=0')
    await user(`PUT /tallora/task/status?id=${open[0]!.id}&status=2`, undefined, { 'device-id': 'phone' })
    now += 1000
  }
  const changes = { title: '浇树', tags: '院子', repeatType: 2, dueDate: '2027-01-01T09:00:00' }
  await user('PUT /tallora/task/update', { id, ...changes, before: { title: '浇花', tags: '' } }, tablet)
  const { data: all } = await user<object[]>('GET /tallora/task/list')
  // The new title reaches the whole series, and the new repetition goes to the task that is open
  // now. The moved due date stays with the task that was changed, as the others have days of their
  // own. Ticked ones keep `repeatType` 0, or they would begin the series anew.
  expect(all).toMatchObject([
    { title: '浇树', tags: '院子', description: '阳台', status: 0, repeatType: 2, dueDate: '2027-01-03T08:00:00' },
    { title: '浇树', status: 2, repeatType: 0, dueDate: '2027-01-02T08:00:00' },
    { id, title: '浇树', status: 2, repeatType: 0, dueDate: '2027-01-01T09:00:00' },
  ])
})

test('of a series of thousands, as a backup may bring it, one change reaches no more than anybody ticks', async () => {
  const user = await person()
  const ids = Array.from({ length: 300 }, (_, i) => i + 1)
  for (let i = 0; i < 300; i += 50) {
    // Each record names the one after it as `next`, so the 300 make one chain. They are sent in
    // six parcels of 50.
    const records = ids.slice(i, i + 50).map(id => ({ id, title: '浇花', status: 2, next: `${id + 1}` }))
    await user('POST /tallora/backup/restore', { dataType: 'task', records })
  }
  const titles = async () => (await user<{ id: number; title: string }[]>('GET /tallora/task/list')).data
  const all = (await titles()).map(({ id }) => id).reverse()
  // The phone writes to each task after the tablet's version 0, so every link of the chain counts
  // as changed elsewhere.
  for (const id of all) await user(`PUT /tallora/task/status?id=${id}&status=2`, undefined, { 'device-id': 'phone' })
  await user('PUT /tallora/task/update', { id: all[0], title: '浇树' }, { 'device-id': 'tablet', 'seen-version': '0' })
  // The changed task and the 200 after it get the new title; the other 99 keep the old one.
  expect((await titles()).filter(({ title }) => title === '浇树')).toHaveLength(201)
})

test('a reminder goes along with its day, whichever app moves that, and can be taken away', async () => {
  const user = await person()
  const [dueDate, reminderTime] = ['2027-03-01T09:00:00', '2027-03-01T08:30:00']
  const { data: id } = await user('POST /tallora/task/create', { title: '开会', dueDate, reminderTime })
  const after = async (change: object) => {
    await user('PUT /tallora/task/update', { id, ...change })
    const { data } = await user<Task>(`GET /tallora/task/detail?id=${id}`)
    return [data.dueDate, data.reminderTime]
  }
  const [moved, reminder] = ['2027-03-05T09:00:00', '2027-03-05T08:30:00']
  // Only the due date was sent. The reminder moves by the same four days and keeps its lead of 30
  // minutes.
  expect(await after({ dueDate: moved })).toEqual([moved, reminder])
  // an app that still shows the first day, and knows no lead
  const before = { dueDate, reminderTime }
  // Against `before`, this app has moved the hour from 9 to 10 and left the day alone. Only that
  // hour is carried over to the stored 5 March; taking its dates as they are would undo the move
  // to that day.
  const later = { dueDate: '2027-03-01T10:00:00', reminderTime: '2027-03-01T09:30:00', before }
  expect(await after(later)).toEqual(['2027-03-05T10:00:00', '2027-03-05T09:30:00'])
  expect(await after({ reminderTime: null, before: { reminderTime } })).toEqual(['2027-03-05T10:00:00', null])
  // Without a due date there is nothing for the reminder to follow, so the time that was sent is
  // kept as it is.
  expect(await after({ dueDate: null, reminderTime })).toEqual([null, reminderTime])
})
