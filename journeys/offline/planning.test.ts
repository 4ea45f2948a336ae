// A week's planning and a student's papers without a network, and what phones kept to themselves until now.
import { expect, test } from 'vitest'
import { addDays, toDateString } from '#core/date'
import type { FiveYearPlan } from '#core/five-year'
import { storage } from '@/phone/storage'
import { startWorld } from './device'

const { line, person, open } = await startWorld()

test('five-year plans of one phone reach the others once, though it dies while it sends them', async () => {
  const user = await person()
  const session = await user.signIn()
  const second = { id: '5y-1700000000000', label: '二五计划', startYear: 2031, endYear: 2036, remark: '房子' }
  const first = { id: '5y-1', label: '一五计划', startYear: 2026, endYear: 2030, remark: '' }
  // The key ends in the user's id, so the old plans belong to one account on the phone.
  const key = `tallora_five_year_plans_${session.userId}`
  storage.set(key, [first, second])

  // Both starts use the same session, and with it the same key for the old plans.
  const start = async () => {
    const app = await open()
    app.signIn(session)
    const { useFiveYearPlanStore } = await import('@/marlo/store/fiveYearPlan')
    return { app, store: useFiveYearPlanStore() }
  }
  const told = () => user.list<FiveYearPlan>('plan/five-year')
  // The plans are taken, but the phone doesn't hear of it, so it has to try them again later.
  line.fate = call => (call.endsWith('create') ? 'loses its answer' : 'arrives')
  const { store } = await start()
  await store.openList()
  storage.set(key, [first, second]) // as if it had died before it could forget them
  line.fate = () => 'arrives'
  const { app, store: again } = await start()
  await again.openList()
  // Sends what may still wait before the lists are compared.
  await app.sendAll()
  // The phone's own ids are left out of what is expected, as a plan may have another id once it is
  // sent.
  const { id: _first, ...shorter } = first
  const { id: _second, ...added } = second
  // The lengths must match, so a plan that was sent twice would show as a third entry. The later
  // plan comes first, though the phone kept them the other way round.
  expect(await told()).toMatchObject([added, shorter])
  expect(again.list).toMatchObject([added, shorter])
  expect(storage.get(key)).toBeUndefined()
})

test('what everybody begins with is there before the phone has heard of it, and keeps what is done to it', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  const { useFiveYearPlanStore } = await import('@/marlo/store/fiveYearPlan')
  const store = useFiveYearPlanStore()
  // Changing the line doesn't tell the app; networkChanged() does.
  line.network = 'none'
  app.networkChanged()
  await store.openList()
  const [first] = store.list
  // The plan is changed by the id it has on the phone, before any answer could have given it
  // another.
  await store.update({ id: first!.id, endYear: 2030 })
  expect(store.list).toMatchObject([{ label: '一五计划', endYear: 2030 }])

  line.network = 'wifi'
  await app.sendAll()
  // A single record with the new year: the plan isn't there once as it began and once as it was
  // changed.
  expect(await user.list('plan/five-year')).toMatchObject([{ label: '一五计划', endYear: 2030 }])
  // The id is a number now, in the store as well, so later changes can name the sent plan.
  expect(store.list).toMatchObject([{ id: expect.any(Number), endYear: 2030 }])
})

test('where a plan shows, too, goes from the phone to the plan; a tick leaves a late one in its row', async () => {
  const user = await person()
  const session = await user.signIn()
  const app = await open()
  app.signIn(session)
  const { usePlanStore } = await import('@/marlo/store/plan')
  const store = usePlanStore()
  const lastWeek = addDays(toDateString(new Date()), -7)
  const { id } = (await store.create({ title: '报告', type: 'week', startDate: lastWeek, endDate: lastWeek }))!
  // 999 is no plan of this user. Its entry must neither stop the other from moving nor keep the
  // old key alive.
  storage.set(`tallora_plan_sync_map_${session.userId}`, { [id]: ['month'], 999: ['year'] })
  await store.openList()
  await app.sendAll()
  expect(await user.list('plan')).toMatchObject([{ title: '报告', syncTargets: ['month'] }])
  expect(storage.keys().join()).not.toContain('sync_map')

  line.network = 'none'
  app.networkChanged()
  // Pairs of completed and overdue. A ticked plan stays [true, true] until the list is opened
  // again, which makes it [true, false]. Unticking then gives [false, false], although its week is
  // still over: the tick alone doesn't work out anew what is overdue.
  const shown = () => store.list.map(({ completed, isOverdue }) => [completed, isOverdue])
  await store.toggle(store.list[0]!)
  expect(shown()).toEqual([[true, true]])
  await store.openList()
  expect(shown()).toEqual([[true, false]])
  await store.toggle(store.list[0]!)
  expect(shown()).toEqual([[false, false]])
})

test('a new term and its first assignment, entered in a tunnel', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  const { useSemesterStore } = await import('@/marlo/store/semester')
  const { useAssignmentStore } = await import('@/marlo/store/assignment')
  const { useScheduleStore } = await import('@/marlo/store/schedule')
  const semesters = useSemesterStore()
  const autumn = (await semesters.createSemester({ name: '秋季' }))!
  await semesters.setCurrentSemester(autumn.id)

  line.network = 'none'
  app.networkChanged()
  // What is made without a network must come back with an id at once, since the next calls refer
  // to it.
  const spring = (await semesters.createSemester({ name: '春季' }))!
  expect(await semesters.setCurrentSemester(spring.id)).toMatchObject({ name: '春季' })
  const course = (await useScheduleStore().createCourse({ name: '高数' }))!
  // Refers to a course that no server has heard of yet, so the course has to be sent first and its
  // id replaced here.
  const { id } = (await useAssignmentStore().createAssignment({ title: '习题', courseId: course.id }))!
  expect(await useAssignmentStore().toggleAssignmentComplete(id)).toBe(true)

  line.network = 'wifi'
  await app.sendAll()
  // Spring became current without a network, so autumn has to lose its mark when that is sent.
  // Exactly one is current, on both sides.
  const current = [
    { name: '春季', isCurrent: true },
    { name: '秋季', isCurrent: false },
  ]
  expect(await user.list('semester')).toMatchObject(current)
  expect(semesters.semesterList).toMatchObject(current)
  const [known] = await user.list<{ id: number }>('schedule')
  // The course's id is read back from the server. An assignment that still carried the id from the
  // tunnel would fail here. Status 2 shows that the tick arrived as well.
  expect(await user.list('assignment')).toMatchObject([{ title: '习题', status: 2, courseId: known!.id }])
})
