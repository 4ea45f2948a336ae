// Check-ins, made here and there, with and without a network.
import { afterEach, expect, test, vi } from 'vitest'
import { addDays, toDateString } from '#core/date'
import { checkInStreak } from '#core/goal'
import { startWorld } from './device'

/**
 * Shows that check-ins from several devices add up to one per day. The tests share one world, but
 * each signs in a user of its own, drives the goal store through openGoals and switches a device's
 * line with setNetwork. What was written offline is sent by sendAll before the final state is
 * compared.
 */
const { person, device } = await startWorld()
type Device = Awaited<ReturnType<typeof device>>
async function openGoals(of: Device, session: Parameters<Awaited<ReturnType<Device['open']>>['signIn']>[0]) {
  const app = await of.open()
  const { useGoalStore } = await import('@/marlo/store/goal')
  app.signIn(session)
  // The line changes before the app is told, so the app already finds the new network when it
  // reacts.
  const setNetwork = (network: string) => {
    of.line.network = network
    app.networkChanged()
  }
  return { app, goals: () => useGoalStore(), setNetwork }
}
afterEach(() => void vi.useRealTimers())

test('five days, two of them in a tunnel, are five days on another device', async () => {
  // Date alone is faked, so real timers keep running. Five steps of one day, begun five days ago,
  // end at the present, where the tablet signs in.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 5 * 86_400_000 })
  const user = await person()
  const phone = await openGoals(await device('phone'), await user.signIn())
  const goal = (await phone.goals().createGoal({ title: '跑步', targetCount: 10 }))!
  const days = Array.from({ length: 5 }, (_, i) => addDays(toDateString(new Date()), i))
  for (const [i, day] of days.entries()) {
    phone.setNetwork(i === 1 || i === 2 ? 'none' : 'wifi')
    // From the third day on the count goes i, i + 1, i and then i + 1 again. At i = 2 all of this
    // happens without a network.
    if (i > 1) {
      await phone.goals().checkIn(goal.id) // by mistake
      expect(await phone.goals().cancelCheckIn(goal.id)).toBe(true)
      expect(phone.goals().findGoal(goal.id)).toMatchObject({ currentCount: i })
    }
    expect(await phone.goals().checkIn(goal.id)).toBe(true)
    expect(phone.goals().findGoal(goal.id)).toMatchObject({ currentCount: i + 1, checkinRecords: days.slice(0, i + 1) })
    expect(toDateString(new Date())).toBe(day)
    vi.setSystemTime(Date.now() + 86_400_000)
  }
  await phone.app.sendAll()

  const tablet = await openGoals(await device('tablet'), await user.signIn())
  const [seen] = await tablet.goals().fetchGoalList()
  expect(seen).toMatchObject({ currentCount: 5, checkinRecords: days, progress: 50, status: 0 })
  // The streak is measured from the fifth day, because the loop has already moved the clock one
  // day past it.
  expect(checkInStreak(seen!, days[4]!)).toBe(5)
})

test('an edit leaves alone what was ticked elsewhere, and a day that was ticked on both devices counts once', async () => {
  const user = await person()
  const phone = await openGoals(await device('phone'), await user.signIn())
  const { id } = (await phone.goals().createGoal({ title: '跑步', targetCount: 1 }))!
  const tablet = await openGoals(await device('tablet'), await user.signIn())
  await tablet.goals().fetchGoalList()

  phone.setNetwork('none')
  await phone.goals().checkIn(id)
  await tablet.goals().checkIn(id)
  expect(tablet.goals().goalList).toMatchObject([{ currentCount: 1, status: 1 }])
  const known = phone.goals().findGoal(id)!
  // The edit carries a count and status of 0 although today is ticked. Only its title may win: one
  // check-in against a target of one gives count 1 and status 1.
  await phone.goals().updateGoal({ ...known, title: '慢跑', currentCount: 0, status: 0 })
  phone.setNetwork('wifi')
  await phone.app.sendAll()
  expect(phone.app.queue().totalCount).toBe(0)
  const once = { title: '慢跑', currentCount: 1, status: 1, checkinRecords: [toDateString(new Date())] }
  expect(phone.goals().goalList).toMatchObject([once])
  expect(phone.goals().goalList[0]).not.toHaveProperty('syncState')
  expect(await tablet.goals().fetchGoalList()).toMatchObject([once])
})
