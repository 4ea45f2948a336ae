// Courses without a network, and what automation rules do to the list of tasks.
import { expect, test, vi } from 'vitest'
import { buildCountdownPayload, buildGradient, type Countdown, normalizeCountdown } from '#core/countdown'
import { addDays } from '#core/date'
import { chances, startWorld } from './device'

const { line, person, open, device } = await startWorld()

test('a course made without a network is there at once, and under each of its names', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  const { useScheduleStore } = await import('@/marlo/store/schedule')
  const store = useScheduleStore()
  expect(await store.fetchScheduleList()).toEqual([])
  // Only the path is compared; the parameters after the question mark are cut off.
  expect(line.log.map(call => call.split('?')[0])).toContain('GET /tallora/schedule/week')

  line.network = 'none'
  app.networkChanged()
  // The form says `name`, `location` and `dayOfWeek`, while the server keeps `courseName`,
  // `classroom` and `weekDay`. The store has to translate by itself here, as no reply can do it.
  const made = (await store.createCourse({ name: '高数', location: 'A1', dayOfWeek: 7, startTime: '08:00' }))!
  expect(made.id).toMatch(/^temp_schedule_/)
  // This edits a course that the server hasn't heard of. What arrives later must be one record
  // with the new name, not the first version or two courses.
  expect(await store.updateCourse({ ...made, name: '线性代数', location: 'B2' })).toMatchObject({ title: '线性代数' })

  line.network = 'wifi'
  await app.sendAll()
  const known = { courseName: '线性代数', classroom: 'B2', weekDay: 7 }
  expect(await user.list('schedule')).toMatchObject([{ ...known, startTime: '08:00:00' }])
  // The temporary id still finds the course after the server has given it another one, and
  // deleting by it works too. The store shows the time without the seconds that the server adds.
  expect(store.findSchedule(made.id)).toMatchObject({ ...known, startTime: '08:00' })
  expect(await store.deleteSchedule(made.id)).toBe(true)
  expect(await user.list('schedule')).toEqual([])
})

test('what rules did to a ticked task is known here before its next edit', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  const { automationService } = await import('@/marlo/service/automation')
  const actions = [
    { type: 'create_task', config: { title: '复盘' } },
    { type: 'add_tag', config: { tags: ['完成'] } },
  ]
  await automationService.saveRule({ name: '收尾', trigger: 'task_completed', actions })
  const task = (await app.todo().createTask({ title: '写信' }))!
  await app.todo().updateTaskStatus(task.id, 2)
  // The rule runs after the tick has been answered, so its new task may show a little later. The
  // next edit has to wait for that, or it would prove nothing about what the app learned.
  await vi.waitFor(() => expect(app.todo().taskList.map(({ title }) => title)).toEqual(['复盘', '写信']))
  // Only the title is changed. The tag that the rule added on the server must survive, which it
  // wouldn't if an outdated copy of the task were sent along.
  await app.todo().updateTask({ id: task.id, title: '寄信' })
  expect(await user.list('task')).toMatchObject([{ title: '复盘' }, { title: '寄信', tags: '完成' }])

  line.network = 'none'
  // Emptied first, so that what was told earlier in this test doesn't count.
  app.told.length = 0
  // Without a network the one matching rule is counted in `total` but doesn't run, and the user
  // isn't bothered with it.
  expect(await automationService.triggerTaskCompleted(1)).toMatchObject({ triggered: 0, total: 1 })
  expect(app.told).toEqual([])
})

test('a rule hears of a tick once the server has it, and of which task', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  const { automationService } = await import('@/marlo/service/automation')
  const actions = [{ type: 'add_tag', config: { tags: ['完成'] } }]
  await automationService.saveRule({ name: '收尾', trigger: 'task_completed', actions })
  const [first, second] = [await app.todo().createTask({ title: '一' }), await app.todo().createTask({ title: '二' })]
  line.network = 'none'
  app.networkChanged()
  await app.todo().updateTaskStatus(first!.id, 2)
  // The tick is only in the queue so far. A rule that was set off now would work on a task that
  // the server still takes for open.
  expect(line.log.join()).not.toContain('trigger')
  // This call doesn't go over the phone's line and so works in the tunnel. It makes a second
  // finished task, which must stay without the tag: the rule is for the task that was ticked here,
  // not for whatever is finished.
  await user.ask(`PUT /tallora/task/status?id=${second!.id}&status=2`) // by another device
  line.network = 'wifi'
  await app.sendAll()
  await vi.waitFor(async () =>
    expect(await user.list('task')).toMatchObject([
      { title: '二', tags: '' },
      { title: '一', tags: '完成' },
    ]),
  )
})

test('of what a form says under several names, the one that was chosen counts, for a new record too', async () => {
  const app = await open()
  app.signIn(await (await person()).signIn())
  line.network = 'none'
  app.networkChanged()
  const { offlineRecords } = await import('@/marlo/offline/records')
  const { CountdownApi } = await import('@/marlo/api/tallora/countdown')
  // Built here directly from its parts, without the store. `names` lists fields that say the same
  // thing, so that a change to one of them carries over to the other.
  const countdowns = offlineRecords<Countdown>({
    dataType: 'countdown',
    calls: {
      list: CountdownApi.getCountdownList,
      detail: CountdownApi.getCountdownDetail,
      create: CountdownApi.createCountdown,
      update: CountdownApi.updateCountdown,
      delete: CountdownApi.deleteCountdown,
    },
    payload: buildCountdownPayload,
    normalize: normalizeCountdown,
    names: [['backgroundColor', 'gradient']],
  })
  // Normalizing fills the form with values that nobody chose. The gradient laid over them below is
  // the one real choice, and it has to win over a color that is merely there.
  const form = { ...normalizeCountdown({ targetDate: '2027-05-01' }), title: '生日' }
  const made = (await countdowns.create({ ...form, gradient: buildGradient('#ff0000') }))!
  expect(made.backgroundColor).toBe('#ff0000')
  expect(await countdowns.update({ id: made.id, gradient: buildGradient('#00ff00') })).toMatchObject({
    backgroundColor: '#00ff00',
  })
})

test('a repeating task that is done without a network is followed at once, and all that is done to it arrives', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  const { today } = await import('@/marlo/helper/today')
  const todo = app.todo()
  const shown = () =>
    todo.taskList.filter(task => !task.completed).map(({ title, dueDate }) => [title, dueDate.slice(0, 10)])
  const first = (await todo.createTask({ title: '浇花', dueDate: today.value, repeatType: 1 }))!

  line.network = 'none'
  app.networkChanged()
  // The follower is made on the phone: due today with `repeatType` 1, the task is followed by one
  // that is due tomorrow.
  await todo.toggleTaskComplete(first.id)
  const second = todo.taskList.find(task => !task.completed)!
  expect(shown()).toEqual([['浇花', addDays(today.value, 1)]])
  await todo.updateTask({ id: second.id, title: '浇树' })
  await todo.toggleTaskComplete(second.id)
  const third = todo.taskList.find(task => !task.completed)!
  // Ticking the third task makes a fourth; taking the tick back has to remove that one again.
  // Otherwise two open tasks would show below.
  await todo.toggleTaskComplete(third.id)
  await todo.toggleTaskComplete(third.id) // not yet, after all
  expect(shown()).toEqual([['浇树', addDays(today.value, 2)]])

  line.network = 'wifi'
  await app.sendAll()
  const day = (count: number) => `${addDays(today.value, count)}T00:00:00`
  // Three tasks and no trace of the fourth. Only the open one still repeats: a finished task hands
  // `repeatType` on to its follower and keeps 0, so it can't be followed twice.
  expect(await user.list('task')).toMatchObject([
    { title: '浇树', status: 0, dueDate: day(2), repeatType: 1 },
    { title: '浇树', status: 2, dueDate: day(1), repeatType: 0 },
    { title: '浇花', status: 2, dueDate: day(0), repeatType: 0 },
  ])
  expect(shown()).toEqual([['浇树', addDays(today.value, 2)]])
  // a page that was opened in the tunnel still finds its task
  expect(await todo.updateTask({ id: third.id, title: '剪树' })).toMatchObject({ title: '剪树' })
  // The edit under the old temporary id went out as well and didn't stay behind in the queue.
  expect(app.queue().totalCount).toBe(0)
})

test('two phones that tick the same task in a tunnel come out with one that follows', async () => {
  const user = await person()
  const phone = await open()
  phone.signIn(await user.signIn())
  const { id } = (await phone.todo().createTask({ title: '浇花', dueDate: '2027-01-01', repeatType: 1 }))!
  const tablet = await device('tablet')
  const other = await tablet.open()
  other.signIn(await user.signIn())
  await other.todo().fetchTaskList()

  line.network = tablet.line.network = 'none'
  for (const app of [phone, other]) {
    app.networkChanged()
    // Each phone makes a follower of its own, as neither can know of the other's.
    await app.todo().toggleTaskComplete(id)
  }
  const next = other.todo().taskList.find(task => !task.completed)!
  // The rename is made on the tablet's own follower. It must end up on the one that remains,
  // although the phone sends first.
  await other.todo().updateTask({ id: next.id, title: '浇树' })
  line.network = tablet.line.network = 'wifi'
  await phone.sendAll()
  await other.sendAll()
  // Both fetch again, because the phone had finished sending before the tablet's rename arrived.
  for (const app of [phone, other]) {
    await app.todo().fetchTaskList()
    expect(app.todo().taskList).toMatchObject([
      { title: '浇树', status: 0, repeatType: 1 },
      { id, status: 2, repeatType: 0 },
    ])
  }
})

test.each([1, 2, 3, 4, 5])('a repeating task, ticked and taken back on two phones by chance, number %i', async seed => {
  const chance = chances(seed)
  const user = await person()
  const phone = { app: await open(), line }
  phone.app.signIn(await user.signIn())
  await phone.app.todo().createTask({ title: '浇花', dueDate: '2027-01-31', repeatType: 3 })
  // Each seed has a tablet with a name of its own, so that no run meets what another one left on
  // it.
  const { line: otherLine, open: openOther } = await device(`tablet ${seed}`)
  const tablet = { app: await openOther(), line: otherLine }
  tablet.app.signIn(await user.signIn())
  await tablet.app.todo().fetchTaskList()
  async function travel({ app, line }: typeof phone, network: string) {
    line.network = network
    app.networkChanged()
    if (network === 'wifi') await app.sendAll()
  }

  for (let i = 0; i < 25; i++) {
    const device = [phone, tablet][chance(2)]!
    // One step in four changes the line, to either state by an even chance, and that may be the
    // state it is in already. In the other steps the device goes on as it was.
    if (!chance(4)) await travel(device, chance(2) ? 'wifi' : 'none')
    const [last, before] = device.app.todo().taskList
    // Two times in three the first of the list is toggled, else the second, which takes back ticks
    // as well as making them. There is no second at the start, hence the check below.
    const task = chance(3) ? last : before
    if (task) await device.app.todo().toggleTaskComplete(task.id)
  }
  for (const device of [phone, tablet]) await travel(device, 'wifi')
  const rules = (await user.list<{ repeatType: number }>('task')).filter(({ repeatType }) => repeatType > 0)
  // However the ticks crossed, exactly one task still carries the rule, and it is open. It also
  // remembers the 31 of the first due date.
  expect(rules).toMatchObject([{ status: 0, repeatNthDay: 31 }])
  expect([phone, tablet].map(({ app }) => app.queue().totalCount)).toEqual([0, 0])
})
