/*
 * Checks the figures, refusals and sharing of reports against a server whose clock the tests can
 * move. The first test fills one week and the days just outside it through the ordinary routes,
 * then compares the saved figures with what was entered. The others cover bad date ranges and who
 * may open a report.
 */
import { expect, test } from 'vitest'
import type { Fields } from '#core/value'
import { callerOf, startServer } from '../testing'

let now = Date.parse('2027-01-31T11:00:00Z')
/**
 * The server asks for the time through this function, so assigning to now moves its clock as well.
 */
const { app, person } = await startServer({ clock: () => now })
const day = 86_400_000

/** Does the same on each of these days before today, 0 being today. */
async function on(days: number[], what: () => Promise<unknown>) {
  // Days are counted from the time at the call, not from the value the loop keeps overwriting.
  const today = now
  for (const ago of days) {
    now = today - ago * day
    await what()
  }
  now = today
}

test('a report says what task list, tracker and bookkeeping say, and stays as it was', async () => {
  const user = await person()
  const make = async (path: string, record: Fields) => (await user<number>(`POST /tallora/${path}/create`, record)).data
  // Makes a task and completes it at once, at whatever time the clock shows.
  const tick = async () => user(`PUT /tallora/task/status?id=${await make('task', { title: '事' })}&status=2`)
  await on([0, 6, 7], tick) // the last one belongs to the week before
  const habitId = await make('plugin/habit', { title: '早起' })
  // These fall on 31, 30 and 24 January. The week begins on the 25th, so two of them count.
  await on([0, 1, 7], () => user('POST /tallora/plugin/habit/checkin', { habitId }))
  const goal = await make('goal', { title: '跑步', targetValue: 5 })
  await user(`POST /tallora/goal/checkin?goalId=${goal}`)
  // Two entries for one day, which make one diary day.
  for (const mood of [1, 2]) await make('diary', { content: '晴', mood, diaryDate: '2027-01-30' })
  // In floating point 0.1 + 0.2 isn't exactly 0.3, yet the report has to say 0.3. The 9 lies one
  // day before the week and counts for the month alone, which makes 9.3.
  for (const [amount, accountDate] of [
    [0.1, '2027-01-25'],
    [0.2, '2027-01-31'],
    [9, '2027-01-24'],
  ])
    await make('account', { type: 1, amount, accountDate })
  await make('account', { type: 2, amount: 100, accountDate: '2027-01-31' })
  const session = await make('focus-session', { taskTitle: '写作', plannedDuration: 25 })
  await user(`PUT /tallora/focus-session/start?id=${session}`)
  // The session lasts as long as the clock moves between start and completion, here 25 minutes.
  now += 25 * 60_000
  await user(`PUT /tallora/focus-session/complete?id=${session}`)

  const figures = {
    tasksDone: 2,
    habitCheckIns: 2,
    goalCheckIns: 1,
    diaryDays: 1,
    focusMinutes: 25,
    income: 100,
    expense: 0.3,
  }
  const week = { startDate: '2027-01-25', endDate: '2027-01-31' }
  const made = await user<Fields>('POST /tallora/reports/weekly', week)
  expect(made.data).toMatchObject({ title: '2027年1月25日 - 1月31日 周报', type: 'weekly', ...week, figures })
  // One more task is done after the report was made. The saved report must still say 2, while the
  // monthly one made next says 4: three from before and this one.
  await tick()
  expect((await user(`GET /tallora/reports/${made.data.id}`)).data).toEqual(made.data)
  const month = await user<Fields>('POST /tallora/reports/monthly', { year: 2027, month: 1 })
  expect(month.data).toMatchObject({
    title: '2027年1月 月报',
    endDate: '2027-01-31',
    figures: { tasksDone: 4, expense: 9.3 },
  })
  // The report made last comes first.
  expect((await user('GET /tallora/reports/list?pageNo=1&pageSize=50')).data).toMatchObject({
    list: [{ type: 'monthly' }, { type: 'weekly' }],
    total: 2,
  })
  // A week across the turn of the year names both years in its title; the week above names its
  // year once.
  const newYear = { startDate: '2026-12-27', endDate: '2027-01-02' }
  const { data } = await user<Fields>('POST /tallora/reports/weekly', newYear)
  expect(data.title).toBe('2026年12月27日 - 2027年1月2日 周报')
})

// In turn: an end before its start, a span of 389 days, and a day that February doesn't have.
test.each([
  ['2027-01-31', '2027-01-25', '结束日期不能早于开始日期'],
  ['2026-01-01', '2027-01-25', '一份报告最长一年'],
  ['2026-02-30', '2027-01-25', '开始日期不正确'],
])('no report is made from %s to %s', async (startDate, endDate, msg) => {
  expect((await (await person())('POST /tallora/reports/weekly', { startDate, endDate })).msg).toBe(msg)
})

test('whoever has the link sees a report, until it is deleted', async () => {
  const [user, other, nobody] = [await person(), await person(), callerOf(app)]
  const { data } = await user<Fields>('POST /tallora/reports/monthly', { year: 2027, month: 1 })
  const share = async () => (await user<string>(`POST /tallora/reports/${data.id}/share`)).data
  const token = await share()
  // Sharing again gives the same link, so one that was passed on earlier keeps working.
  expect([await share(), token.length > 32]).toEqual([token, true])
  expect((await nobody(`GET /tallora/reports/shared/${token}`)).data).toEqual(data)
  // The id alone, the id with an empty rest, a token one character short, a number and a blank:
  // none may open the report.
  for (const wrong of [`${data.id}`, `${data.id}-`, token.slice(0, -1), '0', '%20'])
    expect((await nobody(`GET /tallora/reports/shared/${wrong}`)).code).not.toBe(0)
  for (const call of [
    `GET /tallora/reports/${data.id}`,
    `POST /tallora/reports/${data.id}/share`,
    `DELETE /tallora/reports/${data.id}`,
  ])
    expect((await other(call)).code).toBe(410)
  await user(`DELETE /tallora/reports/${data.id}`)
  expect((await nobody(`GET /tallora/reports/shared/${token}`)).code).not.toBe(0)
})
