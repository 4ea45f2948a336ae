// The focus timer without a network, with the app closed meanwhile.
import { expect, test, vi } from 'vitest'
import { startWorld } from './device'

const { line, person, open } = await startWorld()
const storeOf = async () => (await import('@/marlo/store/focus')).useFocusStore()
/**
 * Moves the clock without waiting. Real timers do not notice it, so nothing that is due within
 * those minutes fires by itself.
 */
const minutes = (count: number) => vi.setSystemTime(Date.now() + count * 60_000)

test('a session started in a tunnel and left for an hour has 25 minutes, here and on the server', async () => {
  // Only Date is faked. Timers stay real, so whatever waits on them still goes on.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-03-10T09:00:00') })
  const user = await person()
  let app = await open()
  app.signIn(await user.signIn())
  let store = await storeOf()
  expect(await store.openFocusList()).toBe(true)

  line.network = 'none'
  app.networkChanged()
  const task = (await app.todo().createTask({ title: '写信' }))!
  const made = (await store.createFocusSession({ taskId: task.id, taskTitle: task.title }))!
  expect(await store.startFocusSession(made.id)).toMatchObject({ isActive: true, startTime: '2027-03-10T09:00:00' })
  minutes(5)
  await store.pauseFocusSession(made.id)
  minutes(3)
  await store.resumeFocusSession(made.id)
  // Five minutes ran before the pause and three were paused, so 20 of the 25 are left at 09:08.
  // The session must end at 09:28, although the app is opened again only at 10:08.
  minutes(60)

  app = await open()
  store = await storeOf()
  const done = { status: 3, actualDuration: 25, endTime: '2027-03-10T09:28:00', taskTitle: '写信' }
  await store.openFocusList()
  expect(store.activeSession).toBeNull()
  expect(store.focusSessionList).toMatchObject([{ ...done, breaks: [{ duration: 3 }], syncState: 'waiting' }])
  expect(store.todayFocusTime).toBe(25)

  line.network = 'wifi'
  await app.sendAll()
  const [{ id } = {}] = await user.tasks()
  // The session was made with the id that the task had on the phone. After sending it must name
  // the id that the server gave to the task.
  expect(await user.list('focus-session')).toMatchObject([{ ...done, taskId: id, breaks: [{ duration: 3 }] }])
  await store.openFocusList()
  expect(store.focusSessionList).toMatchObject([done])
  vi.useRealTimers()
})

test('a session starts with one write, and ends the one before it; in a tunnel each ends as the phone showed it', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-03-10T09:00:00') })
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  const store = await storeOf()
  await store.openFocusList()
  // Forgets the calls made so far, so that the count below covers the start alone.
  line.log.length = 0
  await store.startNewSession({ notes: '一' })
  expect(line.log.filter(call => !call.startsWith('GET'))).toHaveLength(1)
  minutes(5)
  line.network = 'none'
  app.networkChanged()
  // Starting the second session ends the first after its five minutes, without a network and
  // without a call of its own.
  const second = (await store.startNewSession({ notes: '二' }))!
  minutes(7)
  await store.completeFocusSession(second.id)
  await store.startNewSession({ notes: '三' })
  // Newest first. The session completed by hand has status 3 and 7 minutes, the one that a new
  // start cut short has status 4 and 5 minutes.
  const shown = [
    { notes: '三', status: 1 },
    { notes: '二', status: 3, actualDuration: 7 },
    { notes: '一', status: 4, actualDuration: 5 },
  ]
  expect(store.focusSessionList).toMatchObject(shown)
  // Two more minutes pass before anything is sent. The durations must stay 7 and 5, so they may
  // not be reckoned from the time of sending.
  minutes(2)
  line.network = 'wifi'
  await app.sendAll()
  expect(await user.list('focus-session')).toMatchObject(shown)
  await store.openFocusList()
  expect(store.focusSessionList).toMatchObject(shown)
  vi.useRealTimers()
})
