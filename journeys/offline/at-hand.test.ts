// A hall without a network: the exam list was never opened on this phone, and is there.
import { expect, onTestFinished, test, vi } from 'vitest'
import { startWorld } from './device'

const { person, open, line } = await startWorld()

test('a new phone gets all lists by itself, one after the other and once', async () => {
  const user = await person()
  const { setTimeout: usual } = globalThis
  const hurried = (work: () => void, ms = 0) => usual(work, ms >= 1000 && ms <= 5000 ? ms / 50 : ms)
  const spy = vi.spyOn(globalThis, 'setTimeout').mockImplementation(hurried as typeof setTimeout)
  onTestFinished(() => spy.mockRestore())
  const start = async (before = async () => {}) => {
    const app = await open()
    app.signIn(await user.signIn())
    await before()
    const { default: keepAtHand } = await import('@/marlo/startup/at-hand')
    keepAtHand()
    return import('@/marlo/store/exam')
  }
  await start(async () => {
    const { ExamApi } = await import('@/marlo/api/tallora/exam')
    await ExamApi.createExam({ title: '高数期末', examDate: '2027-02-09' })
  })
  const lists = () => line.log.filter(call => /^GET .*list/.test(call))
  await vi.waitFor(() => expect(lists().join()).toContain('/workspace/list'), 20_000)
  await new Promise(resolve => usual(resolve, 200))

  line.log.length = 0
  await start()
  await new Promise(resolve => usual(resolve, 300))
  expect(lists()).toEqual([])
  line.network = 'none'
  const { useExamStore } = await start()
  const exams = useExamStore()
  await exams.openExamList()
  expect(exams.examList).toMatchObject([{ title: '高数期末' }])
})
