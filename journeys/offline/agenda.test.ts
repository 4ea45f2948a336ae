// Courses without a network, and what automation rules do to the list of tasks.
import { expect, test, vi } from 'vitest'
import { buildCountdownPayload, buildGradient, type Countdown, normalizeCountdown } from '#core/countdown'
import { startWorld } from './device'

const { line, person, open } = await startWorld()

test('a course made without a network is there at once, and under each of its names', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  const { useScheduleStore } = await import('@/marlo/store/schedule')
  const store = useScheduleStore()
  expect(await store.fetchScheduleList()).toEqual([])
  expect(line.log.map(call => call.split('?')[0])).toContain('GET /tallora/schedule/week')

  line.network = 'none'
  app.networkChanged()
  const made = (await store.createCourse({ name: '高数', location: 'A1', dayOfWeek: 7, startTime: '08:00' }))!
  expect(made.id).toMatch(/^temp_schedule_/)
  expect(await store.updateCourse({ ...made, name: '线性代数', location: 'B2' })).toMatchObject({ title: '线性代数' })

  line.network = 'wifi'
  await app.settle()
  const known = { courseName: '线性代数', classroom: 'B2', weekDay: 7 }
  expect(await user.list('schedule')).toMatchObject([{ ...known, startTime: '08:00:00' }])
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
  await vi.waitFor(() => expect(app.todo().taskList.map(({ title }) => title)).toEqual(['复盘', '写信']))
  await app.todo().updateTask({ id: task.id, title: '寄信' })
  expect(await user.list('task')).toMatchObject([{ title: '复盘' }, { title: '寄信', tags: '完成' }])

  line.network = 'none'
  app.told.length = 0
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
  expect(line.log.join()).not.toContain('trigger')
  await user.ask(`PUT /tallora/task/status?id=${second!.id}&status=2`) // by another device
  line.network = 'wifi'
  await app.settle()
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
  const form = { ...normalizeCountdown({ targetDate: '2027-05-01' }), title: '生日' }
  const made = (await countdowns.create({ ...form, gradient: buildGradient('#ff0000') }))!
  expect(made.backgroundColor).toBe('#ff0000')
  expect(await countdowns.update({ id: made.id, gradient: buildGradient('#00ff00') })).toMatchObject({
    backgroundColor: '#00ff00',
  })
})
