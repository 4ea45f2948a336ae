// What follows from what people do: rules that run, and versions that are kept.
import { expect, test, vi } from 'vitest'
import { startWorld } from './device'

const { person, open, line } = await startWorld()

test('new memos, new diary entries and reached goals set off their rules once, those of a tunnel later', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  const { automationService } = await import('@/marlo/service/automation')
  for (const trigger of ['memo_created', 'diary_created', 'goal_achieved']) {
    // Each rule makes a task named after its trigger, so the tasks on the server tell which rules
    // ran, in what order and how often.
    const actions = [{ type: 'create_task', config: { title: trigger } }]
    await automationService.saveRule({ name: trigger, trigger, actions })
  }
  const { useGoalStore } = await import('@/marlo/store/goal')
  const { useDiaryStore } = await import('@/marlo/store/diary')
  // The server tells the newest first; turned round, the titles stand in the order in which the
  // rules ran.
  const made = async () => (await user.tasks()).map(({ title }) => title).reverse()

  // With a target of 1, a single check-in reaches the goal. Neither making it nor the edit that
  // follows may set off the rule.
  const goal = (await useGoalStore().createGoal({ title: '跑步', targetCount: 1 }))!
  await useGoalStore().updateGoal({ id: goal.id, title: '慢跑' })
  expect(await made()).toEqual([])
  await useGoalStore().checkIn(goal.id)
  await vi.waitFor(async () => expect(await made()).toEqual(['goal_achieved']))
  await useDiaryStore().createDiary({ content: '到了' })
  await vi.waitFor(async () => expect(await made()).toHaveLength(2))

  line.network = 'none'
  app.networkChanged()
  const memo = (await app.memos().createMemo({ title: '隧道' }))!
  // The memo is made and edited before anything is sent, and still counts as one new memo: the
  // list at the end holds `memo_created` once.
  await app.memos().updateMemo({ id: memo.id, content: '很黑' })
  line.network = 'wifi'
  await app.sendAll()
  await vi.waitFor(async () => expect(await made()).toEqual(['goal_achieved', 'diary_created', 'memo_created']))
})

test('an edit keeps what stood there, also in a tunnel; it comes back into the record, and nobody else sees it', async () => {
  const [user, other] = [await person(), await person()]
  const app = await open()
  app.signIn(await user.signIn())
  const { useVersionHistoryStore } = await import('@/marlo/store/version-history')
  // The descriptions that were kept for a task, the newest first.
  const versions = (id: string | number) =>
    useVersionHistoryStore()
      .findVersions('tasks', id)
      .map(({ snapshotData }) => snapshotData.description)
  line.network = 'none'
  app.networkChanged()
  const { id } = (await app.todo().createTask({ title: '信', description: '第一稿' }))!
  await app.todo().updateTask({ id, description: '第二稿' })
  // A tick leaves no version behind. If it did, 第二稿 would stand twice in the list expected below.
  await app.todo().updateTaskStatus(id, 2)
  line.network = 'wifi'
  await app.sendAll()
  const [task] = await user.tasks()
  await app.todo().updateTask({ id: task!.id, description: '第三稿' })
  // The versions from the tunnel were kept while the task had a temporary id, and are found under
  // the server's id now. The draft that stands in the task itself is not among them.
  await vi.waitFor(() => expect(versions(task!.id)).toEqual(['第二稿', '第一稿']))

  const [, first] = useVersionHistoryStore().findVersions('tasks', task!.id)
  expect(await useVersionHistoryStore().restoreVersion(first!)).toBe(true)
  // The old text is back, but the task stays ticked, though it was still open when that version
  // was kept.
  expect(await user.tasks()).toMatchObject([{ description: '第一稿', status: 2 }])
  // Restoring is an edit like any other: the text it replaced, 第三稿, becomes a version itself, so a
  // restore can be undone.
  await vi.waitFor(() => expect(versions(task!.id)).toEqual(['第三稿', '第二稿', '第一稿']))

  app.signIn(await other.signIn())
  await useVersionHistoryStore().restoreFromStorage()
  expect(useVersionHistoryStore().versionHistoryList).toEqual([])
  app.signIn(await user.signIn())
  // After the other user's turn all three versions are there again: they were hidden from him, not
  // deleted.
  await useVersionHistoryStore().restoreFromStorage()
  expect(useVersionHistoryStore().versionHistoryList).toHaveLength(3)
})

test('a focus session that is brought back in a tunnel is there as it was, and not one that never began', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  const { useFocusStore } = await import('@/marlo/store/focus')
  const { useVersionHistoryStore } = await import('@/marlo/store/version-history')
  const { id } = (await useFocusStore().startNewSession({ plannedDuration: 25, notes: '写信' }))!
  await useFocusStore().completeFocusSession(id)
  // Noted after the session was completed and before it is deleted, to compare with what comes
  // back. A session that was merely started anew would have another status and start time.
  const { status, startTime } = useFocusStore().focusSessionList[0]!
  await useFocusStore().deleteFocusSession(id)
  await useFocusStore().openFocusList() // from here on only the history knows it
  line.network = 'none'
  app.networkChanged()
  const [before] = useVersionHistoryStore().findVersions('')
  expect(await useVersionHistoryStore().restoreVersion(before!)).toBe(true)
  // The restored session shows at once, before the server has heard of it.
  expect(useFocusStore().focusSessionList).toMatchObject([{ notes: '写信', status, startTime }])
  line.network = 'wifi'
})
