// Points on a device and on the server: the same ones, and each user's own.
import { expect, test } from 'vitest'
import { startWorld } from './device'

const { line, person, open } = await startWorld()
/**
 * The store is loaded after the app is opened, so it is that app's own. points is a function, so
 * each call asks for the store anew, which matters once another user signs in.
 */
async function openPoints() {
  const app = await open()
  const { useExperienceStore } = await import('@/marlo/store/experience')
  return { app, points: () => useExperienceStore() }
}

test('taps that overlap pass neither the limit of a day nor zero, and nobody is told what he does not get', async () => {
  const user = await person()
  const { app, points } = await openPoints()
  app.signIn(await user.signIn())
  points().setExperience({ xp: 95 })
  // Twelve taps at once, of which ten may count. From 95 the ten lead to 105, which is level 2
  // with 5 points, and the rise in level is told once.
  const earned = await Promise.all(Array.from({ length: 12 }, () => points().earnXP()))
  expect(earned.filter(Boolean)).toHaveLength(10)
  expect(points().getExperienceData()).toMatchObject({ level: 2, xp: 5, dailyXpEarned: 10 })
  expect(app.told.filter(text => text === '升级啦！当前等级 Lv.2')).toHaveLength(1)
  expect(line.log.filter(call => call.endsWith('/experience/add'))).toHaveLength(10)

  points().resetXP() // like another device, which knows nothing of these ten
  app.told.length = 0
  // The device has forgotten its count for the day, so the refusal has to come from the server.
  // Nothing may be announced before that answer.
  expect(await points().earnXP()).toBe(false)
  expect(app.told).toEqual([])

  await points().fetchFromServer()
  // The server knows only the ten earned points, as the 95 were set on the device alone. Ten
  // losses bring them to zero and two find nothing to take.
  const lost = await Promise.all(Array.from({ length: 12 }, () => points().loseXP()))
  expect(lost.filter(Boolean)).toHaveLength(10)
  expect(points().xp).toBe(0)
})

test("another user of the device begins with his own points, and earns none by the former one's taps", async () => {
  const [ann, bob] = [await person(), await person()]
  const { app, points } = await openPoints()
  app.signIn(await ann.signIn())
  const former = points()
  await former.earnXP()
  // These two are still under way when Bob signs in, and one more tap follows later through the
  // store kept from Ann's time. None of them may reach his points, here or on the server.
  const late = [former.earnXP(), former.earnXP()]
  app.signIn(await bob.signIn())
  await Promise.all(late)
  await former.earnXP()
  expect(points().xp).toBe(0)
  await points().fetchFromServer()
  expect(points().xp).toBe(0)

  const again = await openPoints()
  again.app.signIn(await ann.signIn())
  expect(again.points().xp).toBeGreaterThan(0)
})
