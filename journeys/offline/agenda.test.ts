// Courses without a network, and what automation rules do to the list of tasks.
import { expect, test, vi } from 'vitest'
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
