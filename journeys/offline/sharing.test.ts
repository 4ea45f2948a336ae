// Two people share one device for a day: each finds his own things there, all of them, and nothing of the other. Who signs
// out leaves nothing but what waits to be sent.
import { expect, test } from 'vitest'
import { hashPasscode, mergePrivacyConfig } from '#core/setting'
import { chances, startWorld } from './device'

/**
 * Kept whole as well, since open() below is handed either its `open` for a restart or its
 * `openWindow` for a second window.
 */
const world = await startWorld()
const { line, person } = world

async function open(start: typeof world.open) {
  const app = await start()
  const { signOut } = await import('@/marlo/session/sign-out')
  const { readProfileSettings } = await import('@/marlo/service/profile-settings')
  const { useExperienceStore } = await import('@/marlo/store/experience')
  const { useThemeStore } = await import('@/marlo/store/theme')
  const { useApps } = await import('@/pages/index/parts/apps/apps')
  const { useFigures } = await import('@/pages/index/parts/profile/figures')
  const { usePerson } = await import('@/marlo/page/person')
  const { useSettings } = await import('@/pages/index/parts/profile/settings')
  return {
    ...app,
    signOut,
    earn: () => useExperienceStore().earnXP(),
    apps: useApps,
    person: usePerson,
    settings: useSettings,
    /** What its user sees there on his pages, each of them opened anew. */
    async things() {
      // The three are loaded before anything is read, or the result would mix old values with new
      // ones.
      await Promise.all([app.todo().fetchTaskList(), useSettings().load(), useFigures().load()])
      return {
        tasks: app.todo().taskList.map(({ title }) => title),
        bio: usePerson().bio.value,
        lock: mergePrivacyConfig(readProfileSettings().privacyConfig).passcodeHash,
        theme: useThemeStore().currentThemeId,
        points: useExperienceStore().xp,
        apps: useApps().settings.value.apps.map(({ id }) => id),
      }
    },
  }
}
type Things = Awaited<ReturnType<Awaited<ReturnType<typeof open>>['things']>>
/**
 * Sorts the array in place, so the tasks of the object passed in are in order afterwards too.
 */
const sorted = (things: Things) => ({ ...things, tasks: things.tasks.sort() })

// each of these days once ended badly
test.each([28, 33, 89])('a day of chance for two, number %i', async seed => {
  // The seed settles the whole day, for instance 28 * 7919 = 221732. One pick more or less
  // anywhere changes everything that follows, and these days would no longer be the ones meant.
  const pick = chances(seed * 7919)
  line.network = 'wifi'
  // Creating a task takes a while, so that windows and users can change in the meantime.
  line.delay = call => (call.includes('/task/create') ? 5 : 0)
  let windows = [await open(world.open)]
  let front = windows[0]!
  const untouched = await front.things()
  // A deep copy for each of them, as the arrays within are changed during the day.
  const join = async () => ({ ...(await person()), things: structuredClone(untouched) })
  const people = [await join(), await join()]
  let user: (typeof people)[number] | undefined

  async function signOut() {
    await front.signOut()
    // Bio and apps begin anew after signing out, while tasks, lock, theme and points are expected
    // back at the next sign-in.
    const { bio, apps } = structuredClone(untouched) // which the device alone knew
    if (user) Object.assign(user.things, { bio, apps })
    user = undefined
  }
  async function signIn(next = people[pick(2)]!) {
    // Once in three times the next user signs in straight over the one before, who then keeps his
    // bio and apps.
    if (pick(3)) await signOut()
    front.signIn(await next.signIn())
    user = next
  }
  async function changeWindow() {
    // There are never more than two windows, so the search below finds the other one.
    if (windows.length === 1) windows.push(await open(world.openWindow))
    front.hide()
    front = windows.find(other => other !== front)!
    front.show()
  }

  for (let step = 0; step < 60; step++) {
    const isOnline = line.network !== 'none'
    // From 0 to 13, but a branch whose condition fails passes the number on. Online, 2 signs in;
    // offline, 3 to 6 write a task if someone is signed in. Offline, 11 changes nothing.
    const action = pick(14)
    const text = `${seed}-${step}`
    // Held from before the action: a task that is on its way while another signs in still counts
    // for whoever wrote it.
    const things = user?.things
    if (action === 0) {
      line.network = isOnline ? 'none' : 'wifi'
      for (const window of windows) window.networkChanged()
    } else if (action === 1) {
      windows = [await open(world.open)]
      front = windows[0]!
    } else if (action === 2 && !isOnline) await signOut()
    else if (action < 5 && isOnline) await signIn()
    else if (action < 7 && isOnline) await changeWindow()
    else if (!things) continue
    else if (action < 9) {
      // Not awaited yet, so that with an 8 the window and the user change before the answer comes.
      const write = front.todo().createTask({ title: text })
      if (action === 8 && isOnline) {
        await changeWindow()
        await signIn() // while it is on its way
      }
      if (await write) things.tasks.push(text)
      for (const window of windows) window.hide() // which writes what waits
    } else if (action === 9) {
      // Once in three times the lock is taken off; otherwise step 7, say, sets the passcode 1007.
      const passcodeHash = pick(3) ? hashPasscode(String(1000 + step)) : ''
      if (await front.settings().setPrivacy({ enabled: passcodeHash !== '', passcodeHash })) things.lock = passcodeHash
    } else if (action === 10) {
      if (await front.person().save({ nickname: '澄序记用户', bio: text })) things.bio = text
    } else if (action === 11 && isOnline) {
      const theme = ['light', 'ocean', 'dark', 'midnight'][pick(4)]!
      if (await front.settings().setTheme(theme)) things.theme = theme
    } else if (action === 12) {
      if (await front.earn()) things.points++
    } else if (action === 13) {
      front.apps().raise(1 + pick(9))
      // The new order is taken from the app itself. What is tested is that it lasts through the
      // steps that follow.
      things.apps = front.apps().settings.value.apps.map(({ id }) => id)
    }
    // Compares with whoever is signed in now, who may not be the one that the step began with.
    if (user) expect(sorted(await front.things()), `after step ${step}`).toEqual(sorted(user.things))
  }

  line.network = 'wifi'
  for (const one of people) {
    await signIn(one)
    await front.sendAll()
    expect(sorted(await front.things())).toEqual(sorted(one.things))
    // Relies on the line before, whose sorted() has put one.things.tasks in order in place.
    expect((await one.tasks()).map(({ title }) => title).sort()).toEqual(one.things.tasks)
  }
})
