/*
 * Checks that plans share one list, move with their cycle and stay out of other people's reach.
 * One server serves the file, and new persons keep the data apart.
 */
import { expect, test } from 'vitest'
import { startServer } from '../testing'

const { person } = await startServer()
const week = { title: '报告', planType: 1, planCycle: '2025-W52', startDate: '2025-12-22', endDate: '2025-12-28' }

test('plans of all kinds come in one list; a postponed one takes the dates of its new cycle', async () => {
  const [ann, bob] = [await person(), await person()]
  const { data: id } = await ann<number>('POST /tallora/plan/create', { ...week, quadrant: 2, category: 'work' })
  await ann('POST /tallora/plan/create', { ...week, title: '跑步', planType: 2, planCycle: '2025-12' })

  const postpone = (cycle: string) => ann(`PUT /tallora/plan/postpone?id=${id}&newPlanCycle=${cycle}`)
  // The week from 29 December to 4 January is named after the year it begins in: it is 2025-W53,
  // and 2026-W01 is refused.
  expect(await postpone('2026-W01')).toMatchObject({ code: expect.any(Number), msg: '规划周期不正确' })
  expect((await postpone('2025-W53')).code).toBe(0)
  await ann(`PUT /tallora/plan/complete?id=${id}`)
  const moved = { planCycle: '2025-W53', startDate: '2025-12-29', endDate: '2026-01-04' }
  // Week plans are asked for, yet the month plan comes too: this list doesn't filter by kind.
  expect((await ann('GET /tallora/plan/list?planType=1')).data).toMatchObject([
    { title: '跑步' },
    { title: '报告', ...moved, status: 2, quadrant: 2, category: 'work' },
  ])
  const ofCycle = '/tallora/plan/list-by-type-cycle?planType=1&planCycle=2025-W53'
  expect((await ann(`GET ${ofCycle}`)).data).toMatchObject([{ id }])
  // A completed plan still counts, each under its own kind.
  expect((await ann('GET /tallora/user/stats')).data).toMatchObject({ weekPlan: 1, monthPlan: 1, yearPlan: 0 })

  expect((await bob('GET /tallora/plan/list')).data).toEqual([])
  for (const call of [`PUT /tallora/plan/complete?id=${id}`, `DELETE /tallora/plan/delete?id=${id}`] as const)
    expect((await bob(call)).code).not.toBe(0)
})
