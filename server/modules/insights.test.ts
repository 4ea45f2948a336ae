/*
 * Walks through the insights of one user on a fixed Sunday evening: first with no records, then
 * with two weeks of diary entries, an overdue task and a goal. It shows that a week's insights are
 * made once and then only read.
 */
import { expect, test } from 'vitest'
import type { Fields } from '#core/value'
import { startServer } from '../testing'

const { person } = await startServer({ clock: () => Date.parse('2027-01-31T11:00:00Z') }) // a Sunday

test('a week’s first question finds what is new, and a new user sees nothing invented', async () => {
  const user = await person()
  const list = async (query = '') => (await user<Fields[]>(`GET /tallora/insights/list${query}`)).data
  expect([await list(), (await user('GET /tallora/insights/stats')).data]).toEqual([
    [],
    { total: 0, unread: 0, read: 0 },
  ])
  expect((await user('GET /tallora/insights/anomalies')).data).toMatchObject({ hasAnomalies: false, totalAnomalies: 0 })
  expect((await user('GET /tallora/insights/goals-prediction')).data).toEqual([])
  // 18 January is a Monday, so the entries fill two whole weeks with seven days each, and the
  // insight finds no real change.
  for (let i = 18; i <= 31; i++) await user('POST /tallora/diary/create', { content: '晴', diaryDate: `2027-01-${i}` })
  await user('POST /tallora/task/create', { title: '交房租', dueDate: '2027-01-30T09:00:00' })
  await user('POST /tallora/goal/create', {
    title: '跑步',
    targetValue: 5,
    startDate: '2027-01-31',
    endDate: '2027-02-28',
  })

  const found = await list()
  expect(found).toMatchObject([{ category: 'diary', status: 0, title: '写日记的天数和之前差不多' }])
  // Asking again gives the same records, and the filter only narrows what is stored.
  expect([await list(), await list('?category=task')]).toEqual([found, []])
  await user(`PUT /tallora/insights/mark-read?id=${found[0]?.id}`)
  expect((await user('GET /tallora/insights/stats')).data).toEqual({ total: 1, unread: 0, read: 1 })
  // There it is already 01:00 on Monday, 1 February. A new week has no insights yet, so this
  // request makes one more.
  const monday = { 'time-zone': 'Pacific/Kiritimati' }
  expect((await user('GET /tallora/insights/list', undefined, monday)).data).toHaveLength(2)
  expect((await user('GET /tallora/insights/productivity')).data).toMatchObject({ totalTasks: 1, completedTasks: 0 })
  expect((await user('GET /tallora/insights/goals-prediction')).data).toMatchObject([{ predictionStatus: 'on_track' }])
})
