// Many records changed with one tap: they show it at once, and the server hears of it in the background.
import { expect, test, vi } from 'vitest'
import { storage } from '@/phone/storage'
import { startWorld } from './device'

const { line, person, open } = await startWorld()
const count = 60

/** Someone with many tasks, the first of which repeats and the second of which is done. */
async function planner() {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  const own = [{ repeatType: 1, dueDate: '2027-01-01T00:00:00' }, { status: 2 }]
  app.queue().enqueueBatch(
    Array.from({ length: count }, (_, i) => ({
      dataType: 'task' as const,
      operation: 'create' as const,
      data: { title: `第 ${i} 件事`, ...own[i] },
      tempId: `temp_${i}`,
    })),
  )
  await app.sendAll()
  app.told.length = line.log.length = 0
  return { user, app }
}
const writeAll: typeof import('@/marlo/offline/write').writeAll = async (...values) =>
  (await import('@/marlo/offline/write')).writeAll(...values)

test('a long selection is ticked while the user goes on; what is refused takes itself back, and he is told', async () => {
  const { user, app } = await planner()
  const { automationService } = await import('@/marlo/service/automation')
  const actions = [{ type: 'add_tag', config: { tags: '完' } }]
  await automationService.saveRule({ name: '收尾', trigger: 'task_completed', actions })

  const fifth = app.todo().taskList.find(({ title }) => title === '第 5 件事')!
  // The & closes the id: with an id of 6 the text ends in id=6&, so 60 is not refused as well.
  line.fate = call => (call.includes(`/task/status?id=${fifth.id}&`) ? 'is refused' : 'arrives')
  const kept = writeAll(app.todo().taskList, ({ id }) => app.todo().updateTaskStatus(id, 2))
  expect(await kept).toBe(count)
  // 60 tasks and the next one of the repeating task make 61, and the one to be refused still
  // counts as done here.
  expect(app.todo().taskStats).toMatchObject({ total: count + 1, completed: count })
  expect(app.todo().taskList.filter(({ syncState }) => syncState)).toEqual([])

  await vi.waitFor(() => expect(app.told).toContain('1 项同步失败'), 10_000)
  const tasks = () => user.list<{ title: string; status: number; tags: string }>('task')
  // The rule tags what gets completed: 60 less the refused task and the one that was done before
  // is 58.
  await vi.waitFor(async () => expect((await tasks()).filter(({ tags }) => tags)).toHaveLength(count - 2), 10_000)
  expect((await tasks()).filter(({ status }) => status !== 2)).toMatchObject([
    { title: '第 0 件事' },
    { title: '第 5 件事' },
  ])
  expect(app.todo().taskList.find(({ title }) => title === '第 5 件事')).toMatchObject({ status: 0 })
  // Sixty ticks must travel in fewer than thirty calls, so they cannot go out one by one.
  expect(line.log.length).toBeLessThan(count / 2)
  expect(app.queue().totalCount).toBe(0)
})

test('many changes survive the end of the app at any moment, and arrive once', async () => {
  const { user, app } = await planner()
  line.network = 'none'
  app.networkChanged()
  const [first, ...rest] = app.todo().taskList
  await writeAll(rest, ({ id }) => app.todo().deleteTask(id))
  await writeAll([first!], ({ id }) => app.todo().updateTask({ id, dueDate: '2027-02-01' }))
  expect(app.todo().taskList).toMatchObject([{ id: first!.id, syncState: 'waiting' }])

  line.network = 'wifi'
  // The server carries out the deletes but this run of the app gets no answer; repeating them must
  // not add to the 59 in the trash.
  line.fate = call => (call.includes('/together') ? 'loses its answer' : 'arrives')
  const again = await open()
  await again.sendAll()
  line.fate = () => 'arrives'
  const last = await open()
  await last.todo().fetchTaskList()
  expect(last.todo().taskList).toHaveLength(1)
  await last.sendAll()
  expect(await user.list('task')).toMatchObject([{ id: first!.id, dueDate: '2027-02-01T00:00:00' }])
  expect(await user.ask('GET /tallora/trash')).toHaveLength(count - 1)
})

test('a long queue goes out at once, though the session has to be renewed before it', async () => {
  const { user, app } = await planner()
  line.network = 'none'
  await writeAll(app.todo().taskList, ({ id }) => app.todo().deleteTask(id))
  storage.set('token', 'ended')
  line.network = 'wifi'
  await app.sendAll()
  expect(await user.tasks()).toEqual([])
})

test('a device without room for all of them sends the rest at once', async () => {
  const { user, app } = await planner()
  const set = storage.set
  let room = 20
  const full = vi.spyOn(storage, 'set').mockImplementation((key, value) => {
    // Only change: keys count down room: twenty are written, the 21st throws, and as room is then
    // -1 the ones after it are written again.
    if (key.startsWith('change:') && !room--) throw new DOMException('full', 'QuotaExceededError')
    set(key, value)
  })
  expect(await writeAll(app.todo().taskList, ({ id }) => app.todo().deleteTask(id))).toBe(count)
  full.mockRestore()
  await app.sendAll()
  expect(await user.tasks()).toEqual([])
})
