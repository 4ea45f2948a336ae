// Days of chance in a tunnel: records of all kinds are made, renamed, moved, ticked, deleted and brought back, many of them
// at once, where one touches others. What the phone showed at the end is what it shows when all of that was sent, and what a
// second device shows: in the same order, too. SEEDS=1-1000 runs more of them.
import process from 'node:process'
import { expect, test, vi } from 'vitest'
import { toDateString } from '#core/date'
import { type Fields, type Id, sameId } from '#core/value'
import { chances, startWorld } from './device'

const { device, person } = await startWorld()
type Device = Awaited<ReturnType<typeof device>>

/** How each kind is used: its store with what that calls its list and its writes, and what people see of a record. */
const kinds: Record<string, { uses: string; sees: string; texts: string; names?: Record<string, string> }> = {
  accountCategory: { uses: 'accountCategory list create update remove', sees: 'type', texts: 'name remark' },
  accountWallet: { uses: 'accountWallet list create update remove', sees: 'type', texts: 'name' },
  account: {
    uses: 'account accountList createAccount updateAccount deleteAccount',
    sees: 'accountDate amount categoryName type',
    texts: 'remark',
    names: { categoryId: 'accountCategory', walletId: 'accountWallet' },
  },
  accountBudget: {
    uses: 'accountBudget budgetList',
    sees: 'year month amount categoryName',
    texts: '',
    names: { categoryId: 'accountCategory' },
  },
  task: {
    uses: 'todo taskList createTask updateTask deleteTask',
    sees: 'status dueDate repeatType repeatInterval priority subtasks',
    texts: 'title description',
    names: { parentId: 'task' },
  },
  focus: {
    uses: 'focus focusSessionList createFocusSession updateFocusSession deleteFocusSession',
    sees: 'taskTitle status startTime endTime actualDuration breaks',
    texts: 'notes',
    names: { taskId: 'task' },
  },
  memo: { uses: 'memo memoList createMemo updateMemo deleteMemo', sees: 'isPinned tags', texts: 'title content' },
  diary: { uses: 'diary diaryList createDiary updateDiary deleteDiary', sees: 'diaryDate tags', texts: 'content' },
  countdown: {
    uses: 'countdown countdownList createCountdown updateCountdown deleteCountdown',
    sees: 'targetDate',
    texts: 'title description',
  },
  goal: {
    uses: 'goal goalList createGoal updateGoal deleteGoal',
    sees: 'status currentValue targetValue checkinRecords',
    texts: 'title description',
  },
  habit: {
    uses: 'habit habitList createHabit updateHabit deleteHabit',
    sees: 'checkInDates currentStreak totalCheckIns',
    texts: 'title description',
  },
  habitCheckIn: {
    uses: 'habitCheckIn checkInList createCheckIn',
    sees: 'day remark',
    texts: '',
    names: { habitId: 'habit' },
  },
  period: {
    uses: 'period periodList recordPeriod updatePeriodRecord deletePeriodRecord',
    sees: 'startDate endDate symptoms flow',
    texts: 'note',
  },
  schedule: {
    uses: 'schedule scheduleList createCourse updateCourse deleteSchedule',
    sees: 'weekDay',
    texts: 'name teacher',
  },
  assignment: {
    uses: 'assignment assignmentList createAssignment updateAssignment deleteAssignment',
    sees: 'courseName status',
    texts: 'title description',
    names: { courseId: 'schedule' },
  },
  exam: { uses: 'exam examList createExam updateExam deleteExam', sees: 'courseName examDate', texts: 'title notes' },
  semester: {
    uses: 'semester semesterList createSemester updateSemester deleteSemester',
    sees: 'isCurrent isArchived',
    texts: 'name remark',
  },
  plan: { uses: 'plan list create update remove', sees: 'completed', texts: 'title remark' },
  fiveYearPlan: { uses: 'fiveYearPlan list create update remove', sees: 'startYear endYear', texts: 'label remark' },
  dashboard: { uses: 'dashboard list create update remove', sees: '', texts: 'name' },
  workspace: {
    uses: 'workspace workspaceList createWorkspace updateWorkspace deleteWorkspace',
    sees: 'isFavorite',
    texts: 'name description',
  },
  page: {
    uses: 'workspace pageList createPage updatePage deletePage',
    sees: 'isFavorite',
    texts: 'title',
    names: { workspaceId: 'workspace', parentId: 'page' },
  },
  block: {
    uses: 'workspace blockList createBlock updateBlock deleteBlock',
    sees: 'isChecked blockType',
    texts: 'content',
    names: { pageId: 'page', parentBlockId: 'block' },
  },
}
const types = Object.keys(kinds)
const words = (text: string) => text.split(' ').filter(Boolean)

const files = import.meta.glob<{ default(): Record<string, unknown> }>('../../app/marlo/store/*.ts')
type Write = (...values: unknown[]) => Promise<unknown>

/** The app with the stores of all kinds, and each of these by the same names. */
async function open(one: Device, session: Parameters<Awaited<ReturnType<Device['open']>>['signIn']>[0]) {
  const app = await one.open()
  app.signIn(session)
  const { allKinds, kinds: known } = await import('@/marlo/offline/kinds')
  await allKinds()
  const stores: Record<string, Record<string, unknown>> = {}
  for (const type of types) {
    const file = words(kinds[type]!.uses)[0]!
    stores[file] ??= (await files[`../../app/marlo/store/${file}.ts`]!()).default()
  }
  const usesOf = (type: string) => {
    const [file, list, create, update, remove] = words(kinds[type]!.uses)
    const store = stores[file!]!
    return {
      list: store[list!] as readonly Fields[],
      create: store[create!] as Write | undefined,
      update: store[update!] as Write | undefined,
      remove: store[remove!] as Write | undefined,
    }
  }
  /** A record as people know it: whatever it names, by that one's words. */
  const wordsOf = (type: string, record?: Fields): unknown =>
    record && words(kinds[type]!.texts || kinds[type]!.sees).map(name => record[name])
  const look = (type: string) => {
    const { texts, sees, names = {} } = kinds[type]!
    const records = usesOf(type).list.map(record => ({
      ...Object.fromEntries(words(`${texts} ${sees}`).map(name => [name, record[name]])),
      ...Object.fromEntries(
        Object.entries(names).map(([name, other]) => [
          name,
          record[name] && wordsOf(other, known.get(other)?.find(record[name] as Id) as Fields),
        ]),
      ),
    }))
    // check-ins stand on a calendar, whichever was made first
    return type === 'habitCheckIn' ? records.map(record => JSON.stringify(record)).sort() : records
  }
  return {
    ...app,
    store: (file: string) => stores[file] as Record<string, Write>,
    usesOf,
    looks: () => Object.fromEntries(types.map(type => [type, look(type)])),
    async fetch() {
      await Promise.all([...known.values()].map(kind => kind.refresh()))
    },
  }
}
type App = Awaited<ReturnType<typeof open>>

const wholes = ['habitId', 'workspaceId', 'pageId']

/** One thing that somebody does. */
async function act(app: App, pick: (below: number) => number, text: string, isOnline = false) {
  const one = <T>(list: readonly T[]) => list[pick(Math.max(list.length, 1))]
  const type = one(types)!
  const { uses: _uses, texts, names = {} } = kinds[type]!
  const { list, create, update, remove } = app.usesOf(type)
  const record = one(list)
  const id = record?.id
  const day = () => toDateString(new Date(Date.now() - pick(5) * 86_400_000))
  function named() {
    const chosen: Fields = {}
    for (const [name, other] of Object.entries(names)) {
      const target = one(app.usesOf(other).list)
      if (!target || (!wholes.includes(name) && pick(2)) || sameId(target.id, id)) continue
      chosen[name] = target.id
      // it lies in one of the same whole
      const within = wholes.find(whole => whole in names && whole !== name)
      if (other === type && within) chosen[within] = target[within]
    }
    return chosen
  }
  const made = (): Fields => ({
    ...Object.fromEntries(words(texts).map(name => [name, text])),
    ...named(),
    ...{
      account: { amount: 1 + pick(50), accountDate: day(), type: 'expense' },
      task: { repeatType: pick(3) ? 0 : 1, dueDate: pick(2) ? `${day()}T10:00:00` : '' },
      diary: { diaryDate: day() },
      countdown: { targetDate: day() },
      accountWallet: { type: 'cash' },
      goal: { targetValue: 2 },
      habitCheckIn: { day: day() },
      period: { startDate: day() },
      exam: { examDate: day() },
      plan: { type: 'week' },
      fiveYearPlan: { startYear: 2020 + pick(9), endYear: 2035 },
    }[type],
  })
  const focus = app.store('focus')
  const special: Record<string, () => unknown> = {
    async focus() {
      const active = (focus as unknown as { activeSession?: { id: Id } }).activeSession
      const moves = ['pauseFocusSession', 'resumeFocusSession', 'completeFocusSession', 'cancelFocusSession'] as const
      if (active && pick(3)) return focus[one(moves)!]!(active.id)
      const about = one(app.usesOf('task').list)
      return focus.startNewSession!({ plannedDuration: 25, ...(about && { taskId: about.id, taskTitle: about.title }) })
    },
    task: () =>
      pick(4)
        ? id && app.store('todo').toggleTaskComplete!(id)
        : app.store('todo').batchCompleteTasks!(list.flatMap(each => (pick(2) ? (each.id as Id) : []))),
    semester: () => id && app.store('semester').setCurrentSemester!(id),
    habit: () => id && app.store('habit').toggleCheckIn!(id),
    goal: () => id && app.store('goal')[pick(3) ? 'checkIn' : 'cancelCheckIn']!(id),
    memo: () => id && app.store('memo').togglePin!(id),
    accountBudget: () => app.store('accountBudget').setBudget!(one(app.usesOf('accountCategory').list)?.name, pick(3)),
    plan: () => record && app.store('plan').toggle!(record),
    assignment: () => id && app.store('assignment').toggleAssignmentComplete!(id),
  }
  const action = pick(20)
  if (!create) await special[type]!()
  else if (action < 6 || !record) {
    const fresh = made()
    if (wholes.every(name => !(name in names) || fresh[name])) await create(fresh)
  } else if (action < 11) await (special[type] ?? (() => update?.({ id, [words(texts)[0]!]: text })))()
  else if (action < 15 && update) {
    const name = one(words(texts))
    const isPart = wholes.some(whole => whole in names)
    const fields = name && (isPart || pick(3)) ? { [name]: text } : made()
    await update({ id, ...fields, ...(pick(2) && { before: { ...record } }) })
  } else if (action < 17) {
    // what went with its whole comes back with that: a phone knows of it only until it has been told that it is gone
    if (!isOnline || !['habit', 'workspace', 'page'].includes(type)) await remove?.(id)
  } else if (action === 17) {
    const { useVersionHistoryStore } = await import('@/marlo/store/version-history')
    const history = useVersionHistoryStore()
    const version = one(history.findVersions(''))
    if (version) await history.restoreVersion(version)
  } else if (action === 18) {
    const { writeAll } = await import('@/marlo/offline/write')
    await writeAll(
      list.filter(() => !isOnline && pick(3) === 0),
      async each => remove?.(each.id),
    )
  } else vi.setSystemTime(Date.now() + pick(40) * 60_000)
}

const [first = 1, last = 4] = (process.env.SEEDS ?? '').split('-').filter(Boolean).map(Number)

test.each(Array.from({ length: last - first + 1 }, (_, i) => first + i))('a day in a tunnel, number %i', async seed => {
  for (const way of ['error', 'warn'] as const) vi.spyOn(console, way).mockImplementation(() => {})
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-01-12T08:00:00') })
  try {
    const pick = chances(seed * 7919)
    const user = await person()
    const phone = await device(`phone_${seed}`)
    const session = await user.signIn()
    let app = await open(phone, session)
    await app.fetch()
    for (let i = 0; i < 25; i++) await act(app, pick, `早${i}`, true)
    await app.sendAll()
    await app.fetch()

    phone.line.network = 'none'
    app.networkChanged()
    for (let i = 0; i < 60; i++) {
      vi.setSystemTime(Date.now() + pick(20_000))
      if (!pick(40)) app = await open(phone, session)
      await act(app, pick, `晚${i}`)
    }
    const shown = app.looks()

    phone.line.network = 'wifi'
    await app.sendAll()
    await app.fetch()
    const other = await open(await device(`tablet_${seed}`), await user.signIn())
    await other.fetch()
    /** Only what differs, kind by kind. */
    const differing = (looks: Record<string, unknown[]>) =>
      types.flatMap(type => {
        const [before, after] = [shown, looks].map(all => all[type]!.map(each => JSON.stringify(each)))
        const isSame = JSON.stringify(before) === JSON.stringify(after)
        const missing = before!.filter(each => !after!.includes(each))
        const added = after!.filter(each => !before!.includes(each))
        return isSame ? [] : [{ type, missing, added, ...(!missing.length && !added.length && { before, after }) }]
      })
    expect([app.queue().failedChanges, app.queue().totalCount]).toEqual([[], 0])
    expect(differing(app.looks())).toEqual([])
    expect(differing(other.looks())).toEqual([])
  } finally {
    vi.useRealTimers()
  }
})
