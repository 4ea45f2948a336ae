// @vitest-environment happy-dom
// A hall without a network: the exam list was never opened on this phone, and is there.
import { expect, onTestFinished, test, vi } from 'vitest'
import { storage } from '@/phone/storage'
import { startWorld } from './device'

const { person, open, line } = await startWorld()

/** A minute passes in little more than a second. */
function hurry() {
  const [timer, now] = [globalThis.setTimeout, performance.now.bind(performance)]
  const spies = [
    vi
      .spyOn(globalThis, 'setTimeout')
      .mockImplementation(((work: () => void, ms = 0) => timer(work, ms / 50)) as typeof setTimeout),
    vi.spyOn(performance, 'now').mockImplementation(() => now() * 50),
  ]
  onTestFinished(() => spies.forEach(spy => void spy.mockRestore()))
}

test('a new phone gets all lists by itself, one after the other and once, though its user goes on tapping', async () => {
  const user = await person()
  hurry()
  // `setInterval` isn't sped up: a tap every 10 real milliseconds is one every half second to the
  // app, which therefore hardly finds its user idle.
  const taps = setInterval(() => document.dispatchEvent(new Event('pointerdown')), 10)
  onTestFinished(() => clearInterval(taps))
  const start = async () => {
    const app = await open()
    const { default: keepAtHand } = await import('@/marlo/startup/at-hand')
    keepAtHand()
    return app
  }
  const app = await start()
  app.signIn(await user.signIn())
  const { ExamApi } = await import('@/marlo/api/tallora/exam')
  // Made by a bare call, so the exam store is never opened while there is a network.
  await ExamApi.createExam({ title: '高数期末', examDate: '2027-02-09' })
  const lists = () => line.log.filter(call => /^GET .*list/.test(call))
  const isThere = () => expect(storage.get('tallora-at-hand-cache')).toContain('workspace')
  await vi.waitFor(isThere, 20_000)

  line.log.length = 0
  await start()
  // This goes through the hurried timer too: 15 seconds for the app are 0.3 real ones. A second
  // start in that time must not ask for any list again.
  await new Promise(resolve => setTimeout(resolve, 15_000))
  expect(lists()).toEqual([])
  line.network = 'none'
  await start()
  const exams = (await import('@/marlo/store/exam')).useExamStore()
  await exams.openExamList()
  expect(exams.examList).toMatchObject([{ title: '高数期末' }])
})
