/*
 * Checks experience points against a clock that the tests move by hand, and the figures drawn from
 * a user's records. The tests share that clock, so a step made in one holds for those after it.
 */
import { expect, test } from 'vitest'
import { noStats } from '#core/experience'
import { taskStatus } from '#core/task'
import { startServer } from '../testing'

/**
 * Half past eleven at night in Shanghai, so that one more hour begins a new day there.
 */
let now = Date.parse('2027-01-01T15:30:00Z')
const { person } = await startServer({ clock: () => now })

test("ten points count on each of the user's days, and there is none to take from nothing", async () => {
  const user = await person()
  const add = () => user('POST /tallora/user/experience/add', { points: 50, reason: '完成任务' })
  const deduct = () => user('POST /tallora/user/experience/deduct', { points: 1, reason: '任务逾期' })
  expect(await deduct()).toEqual({ code: 400, msg: '没有可以扣除的经验值', data: null })
  // The request names 50 points, yet each call must bring exactly one.
  for (let i = 1; i <= 10; i++) expect((await add()).data).toMatchObject({ xp: i })
  // Losing a point lowers xp but not what was earned today. That is why the next add is still
  // refused: a deduction makes no room.
  expect((await deduct()).data).toMatchObject({ xp: 9, dailyXpEarned: 10 })
  expect(await add()).toEqual({ code: 400, msg: '今天的经验值已经攒满了', data: null })

  now += 3_600_000 // past midnight in Shanghai
  expect((await user('GET /tallora/user/experience')).data).toEqual({
    level: 1,
    xp: 9,
    dailyXpEarned: 0,
    lastEarnDate: 'Sat Jan 02 2027',
    totalCompleted: 10,
    totalOverdue: 1,
    experiencePoints: 9,
    dailyExperience: 0,
    tasksCompleted: 10,
    tasksOverdue: 1,
  })
  expect((await add()).data).toMatchObject({ xp: 10, dailyXpEarned: 1 })
})

test('points go by the clock of the server, whatever day or place the device names', async () => {
  const user = await person()
  const add = (headers: Record<string, string>) => user('POST /tallora/user/experience/add', {}, headers)
  // Sixty calls in all: half claim to come from up to thirty days back, half from places whose
  // clocks are 25 hours apart. If the claimed days counted, xp would climb far beyond 20.
  for (let i = 1; i <= 30; i++) {
    await add({ 'made-at': String(now - i * 86_400_000) })
    await add({ 'time-zone': i % 2 ? 'Pacific/Kiritimati' : 'Pacific/Pago_Pago' })
  }
  const { data } = await user<{ xp: number }>('GET /tallora/user/experience')
  expect(data.xp).toBeLessThanOrEqual(20) // today's, and those of the day that has begun elsewhere
})

test("the figures count the user's own records", async () => {
  const [user, other] = [await person(), await person()]
  const figures = async () => (await user('GET /tallora/user/stats')).data
  expect(await figures()).toEqual(noStats)

  // Another user's task, which must not appear in the figures below.
  await other('POST /tallora/task/create', { title: '别人的' })
  // One done, one in progress that repeats, one plain: three created, one completed, two pending,
  // one repeating.
  for (const task of [{ status: taskStatus.done }, { status: taskStatus.doing, repeatType: 2 }, {}])
    await user('POST /tallora/task/create', { title: '事项', ...task })
  expect(await figures()).toMatchObject({ created: 3, completed: 1, pending: 2, task: 3, repeat: 1 })
})
