/*
 * Plays focus sessions through the server on a clock that the tests set by hand, and checks
 * durations, the rule of one running session and moves that arrive late. Each test takes a new
 * person, so sessions don't mix, but the clock is shared and has to be set before it matters. A
 * made-at header gives a move an earlier time than the clock's.
 */
import { expect, test } from 'vitest'
import { startServer } from '../testing'

const start = Date.parse('2027-03-10T02:00:00Z') // 10:00 in Shanghai
let now = start
const { person } = await startServer({ clock: () => now })
/**
 * Sets the clock to so many minutes after the start; it doesn't add to the time before.
 */
const at = (minute: number) => {
  now = start + minute * 60_000
}

async function someone() {
  const user = await person()
  const make = async (session = {}) => (await user<number>('POST /tallora/focus-session/create', session)).data
  const move = (name: string, id: number, headers = {}) =>
    user<{ status: number }>(`PUT /tallora/focus-session/${name}?id=${id}`, undefined, headers)
  const detail = async (id: number) => (await user(`GET /tallora/focus-session/detail?id=${id}`)).data
  return { user, make, move, detail }
}

test('a session paused once and completed an hour late has 25 minutes, and outlives its task', async () => {
  const { user, make, move, detail } = await someone()
  const { data: taskId } = await user<number>('POST /tallora/task/create', { title: '写信' })
  at(0)
  // Status and duration are sent along to show that creating ignores them: the session is open,
  // with 0 minutes.
  const id = await make({ taskId, taskTitle: '写信', status: 3, actualDuration: 999 })
  expect(await detail(id)).toMatchObject({ status: 0, actualDuration: 0 })
  await move('start', id)
  at(5)
  await move('pause', id)
  at(8)
  await move('resume', id)
  at(90)
  await user('PUT /tallora/task/update', { id: taskId, title: '寄信' })
  await move('complete', id)
  // It ran from 0 to 5 and again from 8. The 20 minutes left of 25 end at 28, hence 10:28,
  // although completing came at 90.
  const done = { status: 3, actualDuration: 25, endTime: '2027-03-10T10:28:00', taskTitle: '寄信' }
  expect(await detail(id)).toMatchObject({ ...done, breaks: [{ startTime: '2027-03-10T10:05:00', duration: 3 }] })
  expect((await user('GET /tallora/focus-session/today-stats')).data).toMatchObject({ todayFocusTime: 25 })
  await user(`DELETE /tallora/task/delete?id=${taskId}`)
  // The title was copied into the session, so it is still there without the task.
  expect(await detail(id)).toMatchObject(done)
})

test('one session runs at a time; what no longer fits is refused, what is so already is not', async () => {
  const { user, make, move, detail } = await someone()
  const [first, second] = [await make(), await make()]
  at(0)
  await move('start', first)
  // Starting what runs already is a success, as a repeated request must be.
  expect((await move('start', first)).code).toBe(0)
  at(10)
  await move('start', second)
  expect(await detail(first)).toMatchObject({ status: 4, actualDuration: 10, endTime: '2027-03-10T10:10:00' })
  expect((await user('GET /tallora/focus-session/active')).data).toMatchObject({ id: second })
  // 409 is for a move that the session's status doesn't allow, 410 for a session that doesn't
  // exist.
  expect([(await move('resume', first)).code, (await move('pause', 999)).code]).toEqual([409, 410])
})

test('what a phone did without a network counts as of then, and cancels nothing that began later', async () => {
  const { make, move, detail } = await someone()
  at(0)
  const [late, present] = [await make(), await make()]
  at(60)
  await move('start', present)
  const madeAt = (minute: number) => ({ 'made-at': String(start + minute * 60_000) })
  // Sent at minute 60 but dated 0, when the other session hadn't begun, so that one must go on
  // running.
  await move('start', late, madeAt(0))
  await move('complete', late, madeAt(25))
  expect(await detail(late)).toMatchObject({ status: 3, actualDuration: 25, startTime: '2027-03-10T10:00:00' })
  expect(await detail(present)).toMatchObject({ status: 1 })
})

test('a pause that comes late stops no session that another device resumed after it', async () => {
  const { make, move, detail } = await someone()
  at(0)
  const id = await make()
  await move('start', id)
  at(10)
  await move('pause', id)
  at(12)
  await move('resume', id)
  at(14)
  // Dated minute 5 and from another device, while the session was last resumed at 12.
  const late = { 'device-id': 'phone', 'made-at': String(start + 5 * 60_000) }
  expect((await move('pause', id, late)).code).toBe(409)
  // The 600,000 ms are the ten minutes before the pause that did count.
  expect(await detail(id)).toMatchObject({ status: 1, ranBefore: 600_000 })
})
