// Two phones of one user write to the same record: nothing that anybody typed is lost, and each is told.
import { expect, test } from 'vitest'
import { dueAt, dueOn } from '#core/task-due'
import type { Id } from '#core/value'
import { versionWords } from '#core/versionHistory'
import { pause, startWorld } from './device'

/**
 * The server is shared by all tests here, but each call of `person()` registers a new account, so
 * records of one test never show up in the lists of another.
 */
const { device, person } = await startWorld()

async function twoPhones() {
  const user = await person()
  // One after the other: `device` resets the modules before it imports a storage, and that fresh
  // import is what gives each device a storage of its own.
  const [phone, tablet] = [await device('phone'), await device('tablet')]
  const open = async (one: typeof phone) => {
    const app = await one.open()
    app.signIn(await user.signIn())
    // These imports have to follow `one.open()` at once. Opening resets the modules, so what is
    // imported now belongs to this app; after the next device has opened, the same lines would
    // yield the stores of that one.
    const { useDiaryStore } = await import('@/marlo/store/diary')
    const { useVersionHistoryStore } = await import('@/marlo/store/version-history')
    const { useSmartTemplateStore } = await import('@/marlo/store/smartTemplate')
    const { hasVersions } = await import('@/marlo/offline/versions')
    const { OneWrite } = await import('@/marlo/store/one-write')
    const history = () => useVersionHistoryStore()
    // Ordinary edits leave versions too, with another reason. Only those that lost against another
    // device count here.
    const conflicts = (type: string, id: Id) =>
      history()
        .findVersions(type, id)
        .filter(({ snapshotReason }) => snapshotReason === 'conflict')
    const templates = () => useSmartTemplateStore()
    return { ...app, diaries: () => useDiaryStore(), templates, OneWrite, hasVersions, history, conflicts }
  }
  // The line is set before the app hears of it, because `networkChanged` passes on whatever
  // `line.network` says at that moment.
  const travel = (one: typeof phone, app: Awaited<ReturnType<typeof open>>, network: string) => {
    one.line.network = network
    app.networkChanged()
  }
  // The phone opens first and the tablet last. A test that imports a store by itself afterwards
  // gets the tablet's, so this order matters.
  return { user, phone, tablet, app: await open(phone), other: await open(tablet), travel }
}

test('a text that was rewritten in a tunnel, while another device corrected a word, is in the history on both', async () => {
  const { phone, app, other, travel } = await twoPhones()
  const { id } = (await app.diaries().createDiary({ content: '去了海边', tags: ['海'] }))!
  // The tablet has to know the diary before it can change it, and sees it here with the single tag
  // 海.
  await other.diaries().fetchDiaryList()
  travel(phone, app, 'none')
  await app.diaries().updateDiary({ id, content: '和妈妈去了海边，风很大', tags: ['海', '妈妈'] })
  await pause(50) // the newer text holds, and devices know the time to some milliseconds
  await other.diaries().updateDiary({ id, content: '去了海滩', tags: ['海', '夏天'] })

  // Messages from the preparation are dropped, so that the comparison below holds exactly what the
  // sending and the fetching told.
  for (const each of [app, other]) each.told.length = 0
  travel(phone, app, 'wifi')
  await app.sendAll()
  await other.diaries().fetchDiaryList()
  // The phone's text was older and gave way, so only the phone is told. The tablet's text stands,
  // and it hears nothing.
  expect([app.told, other.told]).toEqual([['另一台设备也改了这篇日记，你的版本在历史里', '离线时的更改都已保存'], []])
  for (const each of [app, other]) {
    // Text and tags are settled differently: one text wins as a whole, while tags are joined. From
    // 海, the phone added 妈妈 and the tablet 夏天, and all three remain.
    expect(each.diaries().diaryList).toMatchObject([{ content: '去了海滩', tags: ['海', '妈妈', '夏天'] }])
    expect(each.conflicts('diaries', id)).toMatchObject([{ snapshotData: { content: '和妈妈去了海边，风很大' } }])
  }
  // put back there, it is what both have; what stood there is a version as after any edit
  const [conflict] = other.conflicts('diaries', id)
  // Restored on the tablet, though it was typed on the phone: the losing text has travelled along
  // with the history.
  await other.history().restoreVersion(conflict!)
  await app.diaries().fetchDiaryList()
  expect(app.diaries().diaryList).toMatchObject([{ content: '和妈妈去了海边，风很大' }])
  // Still the two messages from before: fetching a restored text is no new conflict for the phone.
  expect(app.told).toHaveLength(2)
})

test('what is written online only is kept likewise, and comes back when it was deleted under a form', async () => {
  const { app, other } = await twoPhones()
  const record = { name: '周报', description: '旧', templateData: '{"title":"写周报"}', variables: '{}' }
  const { id } = (await app.templates().createTemplate(record, new app.OneWrite()))!
  // Both forms open before either saves, so both start from the description 旧. `before` is that
  // starting point, against which a save shows what its form really changed.
  const [before, theirs] = [
    (await app.templates().fetchTemplateDetail(id))!,
    (await other.templates().fetchTemplateDetail(id))!,
  ]
  await app.templates().updateTemplate({ id, description: '周五写', before })
  const templateData = '{"title":"写周报","priority":3}'
  expect(
    await other.templates().updateTemplate({ id, description: '周四写', templateData, before: theirs }),
  ).toMatchObject({ description: '周四写' })
  // The phone's save went through without a conflict, as it came first. It learns that its text
  // was replaced only when it fetches again.
  await app.templates().fetchTemplates()
  expect(app.told).toContain('另一台设备也改了这个模板，你的版本在历史里')
  expect([app, other].map(each => each.hasVersions('smartTemplate', each.templates().findTemplate(id)!))).toEqual([
    true,
    true,
  ])

  await other.history().openVersions('smartTemplate', id)
  const [conflict] = other.conflicts('smartTemplate', id)
  // An array in `toMatchObject` must match in length, so the description is the only thing this
  // version has to show.
  expect(versionWords(conflict!)).toMatchObject([{ name: '模板描述', text: '周五写' }])
  expect(await other.history().restoreVersion(conflict!)).toBe(true)
  // Restoring brings back the description alone: the priority 3 that the tablet saved in
  // `templateData` stays.
  expect(await app.templates().fetchTemplateDetail(id)).toMatchObject({ description: '周五写', templateData })

  await other.templates().deleteTemplate(id)
  // The form still holds 旧 as its description, yet the revived template has 周五写. What the form
  // didn't change comes from the record as it last stood, not from `before`.
  expect(await app.templates().updateTemplate({ id, name: '周记', before })).toMatchObject({
    name: '周记',
    description: '周五写',
  })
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
  // The store now knows of the tick and of 11:00, but `theirs.before` stays what the form was
  // opened with.
  await other.todo().fetchTaskList() // behind the open form
  const subtasks = [...theirs!.before.subtasks, { title: '油' }]
  await other.todo().updateTask({ id, title: '买米', description: '去超市', subtasks, before: theirs!.before })
  await app.todo().fetchTaskList()
  // The tablet sends 米 unticked, as its form showed it. That equals its `before`, so it counts as
  // unchanged and the phone's tick survives; 油 is new and is added.
  expect(app.todo().findTask(id)).toMatchObject({
    title: '买米',
    description: '去超市',
    endTime: '11:00',
    subtasks: [{ title: '米', completed: true }, { title: '油' }],
  })
  // Each text was changed by one side only, so there is nothing to keep as a conflict.
  expect(app.conflicts('tasks', id)).toEqual([])
  // This form started from 买菜, while 买米 has been saved since. Now both have changed the title, and
  // the tablet's gives way to the later one.
  await app.todo().updateTask({ id, title: '买面', before: mine!.before })
  await other.todo().fetchTaskList()
  expect(other.told).toContain('另一台设备也改了这个事项，你的版本在历史里')
  expect(other.conflicts('tasks', id)).toMatchObject([{ snapshotData: { title: '买米' } }])
})

test('a form over a record that was made anew elsewhere keeps its text, under whichever name that stands', async () => {
  const { user, app, other } = await twoPhones()
  const startDate = '2026-03-10'
  const { usePeriodStore } = await import('@/marlo/store/period') // the tablet's: it was opened last
  const form = (await usePeriodStore().recordPeriod({ startDate, note: '旧' }))!
  await usePeriodStore().deletePeriodRecord(form.id)
  // Same start date, but a record made anew: the form below still saves under the id of the
  // deleted one.
  await usePeriodStore().recordPeriod({ startDate, note: '新' })
  await usePeriodStore().updatePeriodRecord({ id: form.id, note: '写了很多', before: form })
  await Promise.all([app, other].map(each => each.sendAll()))
  // Exactly one record may remain for that day. The server calls `remark` what the store calls
  // `note`.
  expect(await user.list('period')).toMatchObject([{ remark: '写了很多' }])
})

test('who ticks what another device renames ticks that, and buys nothing twice', async () => {
  const { app, other } = await twoPhones()
  const { id } = (await app.todo().createTask({ title: '买菜', subtasks: [{ title: '鸡蛋' }, { title: '米' }] }))!
  await Promise.all([app, other].map(each => each.todo().fetchTaskList()))
  const before = app.todo().findTask(id)!
  const [eggs, rice] = before.subtasks
  await app.todo().updateTask({ id, subtasks: [{ ...eggs!, title: '鸡蛋10个' }, rice!], before })
  // The tablet still sends the old title 鸡蛋, so the title can't tell which step is meant; the
  // other fields, spread from `eggs`, are the same on both sides.
  await other.todo().updateTask({ id, subtasks: [{ ...eggs!, completed: true }, rice!], before })
  await app.todo().fetchTaskList()
  // `toEqual` allows two steps and no more: a renamed 鸡蛋10个 beside a ticked 鸡蛋 would fail here.
  expect(app.todo().findTask(id)!.subtasks).toEqual([{ ...eggs!, title: '鸡蛋10个', completed: true }, rice])
})

test('what goes out with a refused change leaves what others added meanwhile, and the last text stands in two windows', async () => {
  const { phone, app, other, travel } = await twoPhones()
  const { id } = (await app.todo().createTask({ title: '买菜', subtasks: [{ title: '米' }] }))!
  await Promise.all([app, other].map(each => each.todo().fetchTaskList()))
  const before = app.todo().findTask(id)!
  travel(phone, app, 'none')
  await app.todo().updateTask({ id, title: '买米' })
  // Only updates are refused; other calls, fetching among them, still arrive.
  phone.line.fate = call => (call.includes('/update') ? 'is refused' : 'arrives')
  travel(phone, app, 'wifi')
  await app.sendAll()
  phone.line.fate = () => 'arrives'
  // `openWindow` leaves the first window running, where `open` would close it. The new one shares
  // only what the device keeps, so the refused title must have been read from there.
  const second = await phone.openWindow()
  await second.todo().fetchTaskList()
  expect(second.todo().findTask(id)).toMatchObject({ title: '买米', syncState: 'refused' })

  await other.todo().updateTask({ id, subtasks: [...before.subtasks, { title: '油' }], before })
  // The first window sends its old change again, after the tablet has added 油. That change
  // concerned the title and must not carry the old list of steps over the new one.
  await app.queueManager.retryAllFailed()
  await second.todo().updateTask({ id, title: '买面', subtasks: [...before.subtasks, { title: '盐' }], before })
  await second.sendAll()
  await other.todo().fetchTaskList()
  const steps = ['米', '油', '盐'].map(title => expect.objectContaining({ title }))
  // `arrayContaining` leaves the order of the steps open: what counts is that 油 from the tablet
  // and 盐 from the second window both survive.
  expect(other.todo().findTask(id)).toMatchObject({ title: '买面', subtasks: expect.arrayContaining(steps) })
})

test.each(['the day first', 'the hour first'])(
  'day, hour and reminder are three things, whoever changes which: %s',
  async order => {
    const { app, other } = await twoPhones()
    const subtasks = [{ title: '带电脑', reminderTime: '2027-03-01T08:00:00' }]
    const make = { title: '开会', dueDate: '2027-03-01T09:00:00', reminderTime: '2027-03-01T08:30:00', subtasks }
    const { id } = (await app.todo().createTask(make))!
    await Promise.all([app, other].map(each => each.todo().fetchTaskList()))
    const before = other.todo().findTask(id)!
    // Both changes are worked out from the same `before`, so neither knows of the other. They are
    // functions so that nothing is sent until the loop has chosen the order.
    const changes = [
      () => app.todo().updateTask({ id, ...dueOn(before, '2027-03-05'), before }),
      () => other.todo().updateTask({ id, ...dueAt(before, '2027-03-01T11:00:00'), before }),
    ]
    for (const change of order === 'the day first' ? changes : changes.reverse()) {
      await change()
      await Promise.all([app, other].map(each => each.todo().fetchTaskList()))
    }
    // Four days and two hours later, from whichever side: 09:00 on the 1st becomes 11:00 on the
    // 5th. The reminders keep their distance, half an hour for the task (08:30 to 10:30) and an
    // hour for the step (08:00 to 10:00).
    const now = { dueDate: '2027-03-05T11:00:00', reminderTime: '2027-03-05T10:30:00' }
    for (const each of [app, other])
      expect(each.todo().findTask(id)).toMatchObject({ ...now, subtasks: [{ reminderTime: '2027-03-05T10:00:00' }] })

    // a form that still shows the first day
    await other.todo().updateTask({ id, reminderTime: '2027-03-01T08:50:00', before })
    await app.todo().fetchTaskList()
    // The form moved the reminder from 08:30 to 08:50, so twenty minutes are added to the 10:30
    // that stands now. The first day, which it still showed, was no change and doesn't come back.
    expect(app.todo().findTask(id)).toMatchObject({ ...now, reminderTime: '2027-03-05T10:50:00' })
  },
)
