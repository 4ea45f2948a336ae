// What the user writes on his other devices comes by itself: here by the minute's call, as where no socket can be had.
import { expect, test } from 'vitest'
import { pause, startWorld } from './device'

/**
 * Two devices of one user share a server but each has its own line, so a test can write on the
 * tablet and watch or cut the phone's calls alone. tellDue() is called by hand to play the
 * minute's call, and what the phone then asks for shows in phone.line.log. Both tests end when the
 * phone's list shows what the tablet wrote.
 */
const { person, device } = await startWorld()

test('what others wrote is asked for as soon as it is heard of, until it has come; what one wrote oneself isn’t', async () => {
  const user = await person()
  const [phone, tablet] = [await device('phone'), await device('tablet')]
  const [other, app] = [await tablet.open(), await phone.open()]
  const { tellDue } = await import('@/marlo/service/reminders')
  for (const each of [other, app]) {
    each.signIn(await user.signIn())
    await Promise.all([each.todo().fetchTaskList(), each.memos().fetchMemoList()])
  }
  /** The lists that are asked for when the minute is over. */
  async function nextMinute() {
    // Emptied first, so that the result holds this minute's calls alone; the pause leaves time for
    // requests that follow tellDue().
    phone.line.log.length = 0
    await tellDue()
    await pause(100)
    return phone.line.log.filter(call => /\/(task|memo)\//.test(call)).map(call => call.split('?')[0])
  }
  await nextMinute() // the app begins with one
  const titles = () => app.todo().taskList.map(({ title }) => title)

  await app.memos().createMemo({ title: '自己写的' })
  await other.todo().createTask({ title: '买菜' })
  // The phone's own memo brings no memo call; only the tablet's task is news.
  expect(await nextMinute()).toEqual(['GET /tallora/task/list'])
  expect(titles()).toEqual(['买菜'])
  expect(await nextMinute()).toEqual([])

  await other.todo().createTask({ title: '做饭' })
  // A lost answer must not count as having heard: the next minute asks again.
  phone.line.fate = call => (call.includes('/task/list') ? 'is lost' : 'arrives')
  await nextMinute()
  expect(titles()).toEqual(['买菜'])
  phone.line.fate = () => 'arrives'
  await nextMinute()
  expect(titles()).toEqual(['做饭', '买菜'])
})

test('an app that was opened in a tunnel catches up with what was written meanwhile', async () => {
  const user = await person()
  const [phone, tablet] = [await device('phone'), await device('tablet')]
  const other = await tablet.open()
  other.signIn(await user.signIn())
  await other.todo().createTask({ title: '买菜' })
  phone.line.fate = () => 'is lost'
  const app = await phone.open()
  app.signIn(await user.signIn())
  await app.todo().fetchTaskList()
  expect(app.todo().taskList).toEqual([])

  phone.line.fate = () => 'arrives'
  const { tellDue } = await import('@/marlo/service/reminders')
  await tellDue()
  await expect.poll(() => app.todo().taskList.length).toBe(1)
})
