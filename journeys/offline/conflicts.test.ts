// Two phones of one user write to the same record: nothing that anybody typed is lost, and each is told.
import { expect, test } from 'vitest'
import type { Id } from '#core/value'
import { pause, startWorld } from './device'

const { device, person } = await startWorld()

async function twoPhones() {
  const user = await person()
  const [phone, tablet] = [await device('phone'), await device('tablet')]
  const open = async (one: typeof phone) => {
    const app = await one.open()
    app.signIn(await user.signIn())
    const { useDiaryStore } = await import('@/marlo/store/diary')
    const { useVersionHistoryStore } = await import('@/marlo/store/version-history')
    const history = () => useVersionHistoryStore()
    const conflicts = (type: string, id: Id) =>
      history()
        .findVersions(type, id)
        .filter(({ snapshotReason }) => snapshotReason === 'conflict')
    return { ...app, diaries: () => useDiaryStore(), history, conflicts }
  }
  const travel = (one: typeof phone, app: Awaited<ReturnType<typeof open>>, network: string) => {
    one.line.network = network
    app.networkChanged()
  }
  return { user, phone, tablet, app: await open(phone), other: await open(tablet), travel }
}

test('a text that was rewritten in a tunnel, while another device corrected a word, is in the history on both', async () => {
  const { phone, app, other, travel } = await twoPhones()
  const { id } = (await app.diaries().createDiary({ content: '去了海边', tags: ['海'] }))!
  await other.diaries().fetchDiaryList()
  travel(phone, app, 'none')
  await app.diaries().updateDiary({ id, content: '和妈妈去了海边，风很大', tags: ['海', '妈妈'] })
  await pause(50) // the newer text holds, and devices know the time to some milliseconds
  await other.diaries().updateDiary({ id, content: '去了海滩', tags: ['海', '夏天'] })

  for (const each of [app, other]) each.told.length = 0
  travel(phone, app, 'wifi')
  await app.settle()
  await other.diaries().fetchDiaryList()
  expect([app.told, other.told]).toEqual([['另一台设备也改了这篇日记，你的版本在历史里', '离线时的更改都已保存'], []])
  for (const each of [app, other]) {
    expect(each.diaries().diaryList).toMatchObject([{ content: '去了海滩', tags: ['海', '妈妈', '夏天'] }])
    expect(each.conflicts('diaries', id)).toMatchObject([{ snapshotData: { content: '和妈妈去了海边，风很大' } }])
  }
  // put back there, it is what both have; what stood there is a version as after any edit
  const [conflict] = other.conflicts('diaries', id)
  await other.history().restoreVersion(conflict!)
  await app.diaries().fetchDiaryList()
  expect(app.diaries().diaryList).toMatchObject([{ content: '和妈妈去了海边，风很大' }])
  expect(app.told).toHaveLength(2)
})

test('forms that are open on both: each keeps what the other added, and no text is lost', async () => {
  const { app, other } = await twoPhones()
  const make = {
    title: '买菜',
    description: '去市场',
    subtasks: [{ title: '米' }],
    timeMode: 'range',
    endTime: '10:00',
  }
  const { id } = (await app.todo().createTask(make))!
  const forms = [app, other].map(async each => {
    await each.todo().fetchTaskList()
    return { each, before: each.todo().findTask(id)! }
  })
  const [mine, theirs] = await Promise.all(forms)
  const [rice] = mine!.before.subtasks
  await app.todo().updateTask({ id, subtasks: [{ ...rice!, completed: true }], endTime: '11:00', before: mine!.before })
  await other.todo().fetchTaskList() // behind the open form
  const subtasks = [...theirs!.before.subtasks, { title: '油' }]
  await other.todo().updateTask({ id, title: '买米', description: '去超市', subtasks, before: theirs!.before })
  await app.todo().fetchTaskList()
  expect(app.todo().findTask(id)).toMatchObject({
    title: '买米',
    description: '去超市',
    endTime: '11:00',
    subtasks: [{ title: '米', completed: true }, { title: '油' }],
  })
  expect(app.conflicts('tasks', id)).toEqual([])
  await app.todo().updateTask({ id, title: '买面', before: mine!.before })
  await other.todo().fetchTaskList()
  expect(other.told).toContain('另一台设备也改了这个事项，你的版本在历史里')
  expect(other.conflicts('tasks', id)).toMatchObject([{ snapshotData: { title: '买米' } }])
})
