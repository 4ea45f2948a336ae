/*
 * Checks how a goal's count, its ticked days and its status move together, through ticks, edits
 * and rules. The clock stands still at noon, so other days are reached by dating a request back
 * with made-at. Each test makes its own people and goals, then reads the goal again after each
 * change to see what was stored.
 */
import { expect, test } from 'vitest'
import { buildGoalPayload } from '#core/goal'
import { ruleOf, startServer } from '../testing'

/**
 * 04:00 UTC, which is 12:00 in Shanghai, so whole days taken off land at noon as well.
 */
const noon = Date.UTC(2027, 0, 10, 4)
const { person } = await startServer({ clock: () => noon })

/**
 * The payload is built by the shared goal code, and read fetches the goal anew each time.
 */
async function goalOf(user: Awaited<ReturnType<typeof person>>, goal: object) {
  const { data: id } = await user<number>('POST /tallora/goal/create', buildGoalPayload({ title: '跑步', ...goal }))
  return { id, read: async () => (await user(`GET /tallora/goal/detail?id=${id}`)).data }
}

test('a goal is ticked once a day, also for a day that was spent without a network', async () => {
  const user = await person()
  const { id, read } = await goalOf(user, {
    targetCount: 3,
    color: '#EC4899',
    checkinRecords: ['2027-01-07'],
    current: 1,
  })
  const tick = (daysAgo = 0) =>
    user(`POST /tallora/goal/checkin?goalId=${id}&remark=`, undefined, {
      'made-at': String(noon - daysAgo * 86_400_000),
    })
  // One day was ticked at creation, so this makes 2 of 3 and the goal is still open.
  expect(await tick()).toMatchObject({ code: 0, data: { currentValue: 2, status: 0 } })
  expect((await tick()).msg).toBe('今天已经打过卡了')
  // Two days back is the 8th, which has no tick yet. It is the third of 3 and reaches the goal,
  // and the days are kept in order of date, not of arrival.
  expect((await tick(2)).code).toBe(0)
  const days = ['2027-01-07', '2027-01-08', '2027-01-10']
  expect(await read()).toMatchObject({ currentValue: 3, checkinRecords: days, status: 1, color: '#EC4899' })

  // a second tap on "take back" takes nothing more
  for (const _tap of [1, 2]) await user(`POST /tallora/goal/checkin/cancel?goalId=${id}`)
  // Only the 10th, today, is taken back; 2 of 3 opens the goal again.
  expect(await read()).toMatchObject({ currentValue: 2, checkinRecords: days.slice(0, 2), status: 0 })

  // ticked on another device, which didn't know that it had been deleted
  await user(`DELETE /tallora/goal/delete?id=${id}`)
  // The late tick brings the goal back out of the trash and adds the 9th to the two days it had.
  expect((await tick(1)).code).toBe(0)
  expect(await read()).toMatchObject({ currentValue: 3, checkinRecords: ['2027-01-07', '2027-01-08', '2027-01-09'] })
  expect((await user('GET /tallora/trash')).data).toEqual([])
})

test('whether a goal is reached follows its count and its target', async () => {
  const user = await person()
  const { id, read } = await goalOf(user, { targetCount: 5, currentCount: 5, status: 0 })
  // The status 0 that was sent gives way to 5 of 5.
  expect(await read()).toMatchObject({ status: 1 })
  await user('PUT /tallora/goal/update', { id, targetValue: 10 })
  // Raising the target to 10 opens the goal again and leaves count and title as they were.
  expect(await read()).toMatchObject({ status: 0, currentValue: 5, title: '跑步' })
  // Without a target there is nothing to reckon with, so the status that was sent stands.
  expect(await (await goalOf(user, { status: 1 })).read()).toMatchObject({ status: 1, targetValue: 0 })
})

test('a rule moves its own goal on, up to its target', async () => {
  const [user, other] = [await person(), await person()]
  const { id, read } = await goalOf(user, { targetCount: 15 })
  const action = { type: 'update_goal', config: { goalId: id, progress: 10 } }
  const { run } = await ruleOf(user, 'task_completed', action)
  const party = { type: 'create_task', config: { title: '庆祝' } }
  // This rule moves the same goal down and up again when it is reached, so it could set itself
  // off. A single party shows that it doesn't.
  await ruleOf(user, 'goal_achieved', { type: 'update_goal', config: { goalId: id, progress: -5 } }, party, action)
  const parties = async () => (await user<unknown[]>('GET /tallora/task/list')).data.length
  // The first run brings the goal to 10 of 15, so nothing is celebrated yet.
  expect([(await run()).data, await parties()]).toEqual([1, 0])
  expect([(await run()).data, await parties()]).toEqual([2, 1])
  // 10 and 10 would be 20; the count stops at the target of 15.
  expect(await read()).toMatchObject({ currentValue: 15, status: 1 })
  // A rule of another person that names this goal finds no such record.
  expect((await (await ruleOf(other, 'task_completed', action)).run()).msg).toContain('记录不存在或已删除')
})
