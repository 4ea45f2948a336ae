/*
 * Checks habits and their check-ins through the routes of a running server, comparing the figures
 * it sends with those that the shared habit code works out from the same days. The clock is a
 * variable that the first test moves past midnight, and the second test goes on from there: its 11
 * March is today only because of that. Run alone, it would start on 10 March.
 */
import { expect, test } from 'vitest'
import { addDays } from '#core/date'
import { buildHabitPayload, habitOn, normalizeHabit } from '#core/habit'
import { startServer } from '../testing'

let now = Date.parse('2027-03-10T15:50:00Z') // 23:50 in Shanghai
const { person } = await startServer({ clock: () => now })

test('three habits, ticked over two weeks with a gap, have the same streaks everywhere, also after midnight', async () => {
  const user = await person()
  const habits: number[] = []
  // The gap is the one day, counted back from 10 March, on which the habit isn't ticked; 0 leaves
  // out today itself.
  for (const [title, gap] of [
    ['晨跑', 5],
    ['读书', 0],
    ['喝水', 1],
  ] as const) {
    const form = { title, startDate: '2027-02-01', triggerType: 1, triggerConfig: '{"time":"06:30"}' }
    const { data: habitId } = await user<number>('POST /tallora/plugin/habit/create', buildHabitPayload(form))
    habits.push(habitId)
    // Fourteen days, 25 February to 10 March, less the gap: 13 check-ins for each habit.
    for (let ago = 13; ago >= 0; ago--)
      if (ago !== gap) await user('POST /tallora/plugin/habit/checkin', { habitId, date: addDays('2027-03-10', -ago) })
  }
  // Reads the habits by both routes, list and detail, and recomputes each from its check-in days,
  // so a figure that differs in one place fails here.
  const streaks = async (day: string) => {
    const { data: list } = await user<unknown[]>('GET /tallora/plugin/habit/list')
    const details = await Promise.all(habits.map(id => user(`GET /tallora/plugin/habit/detail?id=${id}`)))
    // The list has the newest habit first. It is turned round to match the details, which are
    // asked for in the order of creation.
    const told = [[...list].reverse(), details.map(({ data }) => data)].map(all => all.map(normalizeHabit))
    for (const all of told) expect(all).toEqual(all.map(habit => habitOn(day, habit, habit.checkInDates)))
    expect(told[0]).toEqual(told[1])
    return told[0]!.map(({ currentStreak, checkedInToday }) => [currentStreak, checkedInToday])
  }
  const first = await streaks('2027-03-10')
  // A gap 5 days ago leaves the days 4 to 0, a streak of 5. A day that isn't ticked yet doesn't
  // break a streak, hence 13 for the second habit. A gap yesterday leaves just today.
  expect(first).toEqual([
    [5, true],
    [13, false],
    [1, true],
  ])
  // From 23:50 to 00:10 on 11 March, in Shanghai.
  now += 20 * 60_000
  // The second habit was last ticked on 9 March, so a whole day is now missing and its streak
  // falls to 0. The other two were ticked yesterday and keep theirs.
  expect(await streaks('2027-03-11')).toEqual([
    [5, false],
    [0, false],
    [1, false],
  ])
  // The longest streak is the 8 days before the gap, 13 to 6 days ago; the reminder’s time comes
  // from triggerConfig.
  expect((await user(`GET /tallora/plugin/habit/detail?id=${habits[0]}`)).data).toMatchObject({
    ...{ completedDays: 13, longestStreak: 8, reminderTime: '06:30:00', reminderEnabled: true },
  })
})

test('a day has one check-in, on the calendar of the user; another’s habit has none', async () => {
  const [ann, bob] = [await person(), await person()]
  const { data: habitId } = await ann<number>('POST /tallora/plugin/habit/create', { title: '读书' })
  const tick = (date: string, caller = ann) => caller('POST /tallora/plugin/habit/checkin', { habitId, date })
  await tick('2027-03-09T16:30:00.000Z') // half past midnight in Shanghai
  // The instant above already fell on 10 March for the user, so this second tick finds that day's
  // check-in and adds none.
  expect((await tick('2027-03-10')).data).toMatchObject({ completedDays: 1, checkInDates: ['2027-03-10'] })
  expect((await tick('2027-03-10', bob)).code).toBe(410)
  expect((await ann(`GET /tallora/plugin/habit/checkins?id=${habitId}`)).data).toEqual(['2027-03-10'])
  expect((await ann('GET /tallora/plugin/habit/stats')).data).toMatchObject({ totalHabits: 1, totalCompletions: 1 })

  // two phones in tunnels; and one that was made by mistake goes, as long as its day lasts
  const make = (day: string, tempId: string) =>
    ann<number>('POST /tallora/plugin/habit/checkin/create', { habitId, day, tempId, mood: 5 })
  // Each phone has a temporary id of its own, yet both get the id of the same check-in, since
  // habit and day are equal.
  const [first, second] = [await make('2027-03-11', 'temp_a'), await make('2027-03-11', 'temp_b')]
  expect(second.data).toBe(first.data)
  // The made-at header says when the change was made on the device, which may be before it
  // arrives.
  const takeBack = (id: unknown, at = now) =>
    ann(`DELETE /tallora/plugin/habit/checkin/delete?id=${id}`, undefined, { 'made-at': String(at) })
  const { data: days } = await ann<{ id: number; day: string }[]>('GET /tallora/plugin/habit/checkin/list')
  expect(days.map(({ day }) => day)).toEqual(['2027-03-11', '2027-03-10'])
  expect(await takeBack(days[1]!.id)).toMatchObject({ msg: '只能取消当天的打卡' })
  expect((await takeBack(days[0]!.id, now - 1)).code).toBe(409) // the other phone ticked it after that
  expect((await takeBack(days[0]!.id)).code).toBe(0)

  await ann(`DELETE /tallora/plugin/habit/delete?id=${habitId}`)
  // The check-ins leave the figures together with their habit and come back with it from the
  // trash. One is left, that of 10 March.
  expect((await ann('GET /tallora/plugin/habit/stats')).data).toMatchObject({ totalHabits: 0, totalCompletions: 0 })
  const { data: bin } = await ann<{ id: number }[]>('GET /tallora/trash?dataType=habit')
  await ann(`POST /tallora/trash/restore/${bin[0]!.id}`)
  expect((await ann('GET /tallora/plugin/habit/stats')).data).toMatchObject({ totalHabits: 1, totalCompletions: 1 })
})
