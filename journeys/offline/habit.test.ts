// Habits and their check-ins, on two phones and in tunnels.
import { expect, test } from 'vitest'
import { startWorld } from './device'

const { person, device } = await startWorld()
type Device = Awaited<ReturnType<typeof device>>
/**
 * The stores are imported once the device is open, and the returned functions look them up at each
 * call instead of keeping one result.
 */
async function openHabits(of: Device, session: Parameters<Awaited<ReturnType<Device['open']>>['signIn']>[0]) {
  const app = await of.open()
  const { useHabitStore } = await import('@/marlo/store/habit')
  const { useTrashStore } = await import('@/marlo/store/trash')
  app.signIn(session)
  // The line changes before the app is told, so that the app already finds the new network when it
  // reacts.
  const setNetwork = (network: string) => {
    of.line.network = network
    app.networkChanged()
  }
  // Keyed by title, so two habits of one title would show as one. A habit with one ticked day that
  // is not sent yet reads { 晨跑: [1, 'waiting'] }, and the state is undefined once nothing is left
  // to send.
  const shown = () =>
    Object.fromEntries(
      useHabitStore().habitList.map(({ title, completedDays, syncState }) => [title, [completedDays, syncState]]),
    )
  return { app, habits: () => useHabitStore(), trash: () => useTrashStore(), shown, setNetwork }
}

test('a day that was ticked on two phones in tunnels counts once, also of a habit that was made there', async () => {
  const user = await person()
  const phone = await openHabits(await device('phone'), await user.signIn())
  const { id: running } = (await phone.habits().createHabit({ title: '晨跑' }))!
  const tablet = await openHabits(await device('tablet'), await user.signIn())
  await tablet.habits().openHabitList()

  // The tablet has loaded its list by now, so it knows 晨跑 but can't hear of 读书, which the phone
  // makes next.
  for (const each of [phone, tablet]) each.setNetwork('none')
  const { id: reading } = (await phone.habits().createHabit({ title: '读书' }))!
  for (const id of [running, reading]) expect(await phone.habits().toggleCheckIn(id)).toBe(true)
  await tablet.habits().checkIn(running)
  expect([phone.shown(), tablet.shown()]).toEqual([
    { 晨跑: [1, 'waiting'], 读书: [1, 'waiting'] },
    { 晨跑: [1, 'waiting'] },
  ])

  // The phone goes first, so the tablet comes with a tick for a day that the server has already.
  for (const each of [phone, tablet]) {
    each.setNetwork('wifi')
    await each.habits().openHabitList() // the other's tick may be there before one's own
    expect(each.shown().晨跑?.[0]).toBe(1)
    await each.app.sendAll()
    // An empty queue shows that the second tick of the same day is neither refused nor left
    // waiting.
    expect(each.app.queue().totalCount).toBe(0)
  }
  // Three ticks were made, two of 晨跑 and one of 读书, and the two of 晨跑 have to become one record.
  expect(await user.list('plugin/habit/checkin')).toHaveLength(2)
  const once = { 晨跑: [1, undefined], 读书: [1, undefined] }
  expect([phone.shown(), tablet.shown()]).toEqual([once, once])

  // made by mistake, and seen on the other phone
  expect(await tablet.habits().toggleCheckIn(running)).toBe(true)
  await phone.habits().openHabitList()
  // Polled, as the count may follow a little after the list has been opened.
  await expect.poll(phone.shown).toEqual({ ...once, 晨跑: [0, undefined] })
})

test('taps count one after the other, however slow the line; a deleted habit comes back with its check-ins', async () => {
  const user = await person()
  const line = await device('phone')
  const phone = await openHabits(line, await user.signIn())
  const { id } = (await phone.habits().createHabit({ title: '晨跑' }))!
  await phone.habits().openHabitList() // nobody taps before he sees his lists
  line.line.delay = () => 50
  // The three taps start without waiting for each other. The count is read right after each call,
  // before the slow line can answer, so it has to go 1, 0, 1 on the phone alone.
  const taps = [1, 0, 1].map(days => {
    const tap = phone.habits().toggleCheckIn(id)
    expect(phone.shown().晨跑?.[0]).toBe(days)
    return tap
  })
  await Promise.all(taps)
  // Tick, untick, tick leaves one record, provided the calls reach the server in the order of the
  // taps.
  expect(await user.list('plugin/habit/checkin')).toHaveLength(1)
  await expect.poll(phone.shown).toEqual({ 晨跑: [1, undefined] })

  await phone.habits().deleteHabit(id)
  // The check-ins leave the server together with their habit.
  expect([phone.shown(), await user.list('plugin/habit/checkin')]).toEqual([{}, []])
  await phone.habits().openHabitList()
  await phone.trash().fetchTrash()
  // One entry is restored, and it has to bring back the habit and its check-in, for the count must
  // be 1 again.
  await phone.trash().restoreItem(phone.trash().trashItems[0]!.id)
  await expect.poll(phone.shown).toEqual({ 晨跑: [1, undefined] })
})

test.each([false, true])(
  'an unticked day that its history brings back in a tunnel is one: ticked anew %s',
  async isAnew => {
    const user = await person()
    const phone = await openHabits(await device('phone'), await user.signIn())
    const { useVersionHistoryStore } = await import('@/marlo/store/version-history')
    phone.setNetwork('none')
    const { id } = (await phone.habits().createHabit({ title: '晨跑' }))!
    // Two taps leave the day unticked, three leave it ticked anew.
    for (let tap = 0; tap < (isAnew ? 3 : 2); tap++) await phone.habits().toggleCheckIn(id)
    const [tick] = useVersionHistoryStore().findVersions('habitCheckIns')
    expect(await useVersionHistoryStore().restoreVersion(tick!)).toBe(true)
    const { useHabitCheckInStore } = await import('@/marlo/store/habitCheckIn')
    // With three taps the day has a tick already when the old one is restored, and the two must
    // not stand side by side.
    expect(useHabitCheckInStore().checkInList).toHaveLength(1)

    phone.setNetwork('wifi')
    await phone.app.sendAll()
    expect(phone.app.queue().totalCount).toBe(0)
    expect(await user.list('plugin/habit/checkin')).toHaveLength(1)
  },
)
