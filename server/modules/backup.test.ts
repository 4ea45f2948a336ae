import { expect, test } from 'vitest'
import type { Fields } from '#core/value'
import { startServer } from '../testing'

const { person } = await startServer()
type Person = Awaited<ReturnType<typeof person>>

const listOf = async (user: Person, kind: string) => (await user<Fields[]>(`GET /tallora/${kind}/list`)).data.reverse()
const restore = async (user: Person, dataType: string, records: unknown[]) =>
  (await user<number>('POST /tallora/backup/restore', { dataType, records })).data

test('what was deleted comes back once, from the trash or anew, and what is there stays as it is', async () => {
  const user = await person()
  for (const title of ['留下', '进回收站', '永久删除', '子任务'])
    await user('POST /tallora/task/create', { title, priority: 2, createTime: '2026-01-02T08:00:00' })
  const [kept, binned, lost, part] = await listOf(user, 'task')
  await user('PUT /tallora/task/update', { id: part!.id, parentId: lost!.id })
  const backup = await listOf(user, 'task')

  await user('PUT /tallora/task/update', { id: kept!.id, title: '改过' })
  for (const task of [binned, lost, part]) await user(`DELETE /tallora/task/delete?id=${task!.id}`)
  const { data: bin } = await user<Fields[]>('GET /tallora/trash')
  for (const { id, dataTitle } of bin) if (dataTitle !== '进回收站') await user(`DELETE /tallora/trash/${id}`)

  expect([await restore(user, 'task', backup), await restore(user, 'task', backup)]).toEqual([3, 0])
  const tasks = await listOf(user, 'task')
  expect(tasks.map(task => task.title)).toEqual(['改过', '进回收站', '永久删除', '子任务'])
  expect(tasks[2]).toMatchObject({ priority: 2, createTime: '2026-01-02T08:00:00' })
  expect(tasks[3]!.parentId).toBe(tasks[2]!.id)

  // made anew, deleted again and asked for a third time
  await user(`DELETE /tallora/task/delete?id=${tasks[2]!.id}`)
  expect(await restore(user, 'task', backup)).toBe(1)
  expect(await listOf(user, 'task')).toHaveLength(4)
})

test('a server that was itself put back, and gives out the same ids again, is told once too', async () => {
  const { person } = await startServer()
  const user = await person()
  const backup = [1, 2].map(id => ({ id, title: `事项${id}` }))
  expect([await restore(user, 'task', backup), await restore(user, 'task', backup)]).toEqual([2, 0])
})

test('encrypted records and rules come back too', async () => {
  const user = await person()
  await user('POST /tallora/period/create', { startDate: '2026-03-01', cycle: 28 })
  await user('POST /tallora/automation-rule/create', { name: '归档', trigger: 'task_completed', actions: '[]' })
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

test('nobody brings back what is not his, nor records that devices keep no copy of', async () => {
  const [user, other] = [await person(), await person()]
  await user('POST /tallora/memo/create', { title: '秘密' })
  const backup = await listOf(user, 'memo')
  await user(`DELETE /tallora/memo/delete?id=${backup[0]!.id}`)
  expect(await restore(other, 'memo', [{ id: backup[0]!.id }])).toBe(1)
  expect(await listOf(other, 'memo')).toMatchObject([{ title: '' }])
  expect(await listOf(user, 'memo')).toEqual([])
  expect((await user('POST /tallora/backup/restore', { dataType: 'session', records: [{}] })).code).not.toBe(0)
})
