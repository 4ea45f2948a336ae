/*
 * Tests the onboarding and life stage stores against a mocked `request` whose calls stay open
 * until the test answers them. A call lands in `sent`, `next` takes out the oldest, and its
 * `answer` settles the promise the store waits for. So a test decides what happens between sending
 * and answering, and a `sent.length` of 0 shows that nothing more went out.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Fields } from '#core/value'
import { useLifeStageStore } from './lifestage'
import { useOnboardingStore } from './onboarding'

interface Sent {
  url: string
  data?: Fields
  /**
   * Code 0, the default, is success; a test passes another, such as 500, to let the call fail.
   */
  answer(data: unknown, code?: number): void
}
/** What was sent and waits for its answer. */
const sent = vi.hoisted(() => [] as Sent[])
// Vitest lifts this call above the imports, which is why `sent` is made in `vi.hoisted`: an
// ordinary constant might be reached before it exists.
vi.mock('@/marlo/request', () => ({
  request: ({ url, data }: Sent) =>
    new Promise(resolve =>
      sent.push({ url, data: data!, answer: (data, code = 0) => resolve({ code, msg: '', data }) }),
    ),
}))
/** The next call, once it has been sent. */
const next = () => vi.waitFor(() => sent.shift() ?? Promise.reject(new Error('Nothing was sent')))

beforeEach(() => {
  sent.length = 0
  setActivePinia(createPinia())
})

test('saves go out one after another, and no late answer takes back a step or a choice', async () => {
  const store = useOnboardingStore()
  function save() {
    const { currentStep, selectedModules } = store.progress
    return store.updateProgress({ currentStep, selectedModules })
  }
  store.nextWizardStep()
  void save()
  store.toggleModule('diary')
  store.nextWizardStep()
  const last = save()

  const first = await next()
  // The second save was asked for already, yet it waits for the first answer. The first still
  // carries 'modules', the step at the time it was made.
  expect([first.data?.currentStep, sent.length]).toEqual(['modules', 0])
  first.answer({ ...first.data, completionPercentage: 25 })
  const second = await next()
  // The first answer repeats 'modules' and knows nothing of 'diary'; what changed here after that
  // save was made wins over it.
  expect(store.progress).toMatchObject({ currentStep: 'tips', selectedModules: ['diary'] })
  store.toggleModule('memo')
  second.answer({ ...second.data, completionPercentage: 75 })
  expect(await last).toBe(true)
  // 'memo' came after the second save and stays, while the percentage, which wasn't sent, is taken
  // from the answer.
  expect(store.progress).toMatchObject({
    currentStep: 'tips',
    selectedModules: ['diary', 'memo'],
    completionPercentage: 75,
  })
})

test('what was fetched holds for a moment; what could not be had is asked for again', async () => {
  const store = useOnboardingStore()
  const both = Promise.all([store.openProgress(), store.openProgress()])
  ;(await next()).answer(null, 500)
  // Both openings share one call, and so its failure.
  expect([await both, sent.length]).toEqual([[false, false], 0])
  const again = store.openProgress()
  ;(await next()).answer({ skipped: true })
  expect([await again, await store.openProgress(), sent.length, store.hasShownWizard]).toEqual([true, true, 0, true])
})

test('a tip comes once', async () => {
  const store = useOnboardingStore()
  const first = store.getOnboardingTip('TODO')
  ;(await next()).answer({ id: 'a' })
  // A second call would stay unanswered and the test would run into its timeout.
  expect([await first, await store.getOnboardingTip('TODO'), sent.length]).toEqual([{ id: 'a' }, null, 0])
})

test('a wizard sends only what was chosen here since the server told its draft', async () => {
  const store = useLifeStageStore()
  const opened = store.fetchIncompleteTransitions()
  ;(await next()).answer([{ id: 7, toStage: 'PARENT', profileName: '大家庭' }])
  await opened
  const save = (toStage: string) => store.saveWizardProgress({ toStage, profileName: '大家庭' })
  void save('COUPLE')
  const first = await next()
  // The name is sent along by the page but equals what the server told, so it is left out;
  // `before` names the former value of the changed field alone.
  expect(first.data).toEqual({ toStage: 'COUPLE', before: { toStage: 'PARENT' } })
  const last = save('PARENT') // again, before the first was answered
  first.answer({ id: 7, toStage: 'COUPLE', profileName: '平板起的名' })
  const second = await next()
  // 'PARENT' was the server's first value, but with 'COUPLE' on its way that is no longer certain,
  // so it is sent again. The former value is `undefined`, which `toEqual` treats like a missing
  // field.
  expect(second.data).toEqual({ toStage: 'PARENT', before: {} })
  second.answer({ id: 7, toStage: 'PARENT', profileName: '平板起的名' })
  await last
  // The old name was passed to both saves but never changed here, so the one from the answer is
  // taken over.
  expect(store.wizardProgress.profileName).toBe('平板起的名')
})

test('a wizard that is given up takes a draft along that is still on its way, and asks for nothing without one', async () => {
  const store = useLifeStageStore()
  expect([await store.cancelTransition(), sent.length]).toEqual([true, 0])

  const opened = store.fetchIncompleteTransitions()
  ;(await next()).answer([])
  await opened
  void store.saveWizardProgress({ toStage: 'PARENT' })
  const cancelled = store.cancelTransition()
  const late = store.saveWizardProgress({ toStage: 'COUPLE' })
  ;(await next()).answer({ id: 7, toStage: 'PARENT' })
  // When giving up was asked for, the draft had no id. It is read only when its turn comes, after
  // the save has brought the 7.
  const { url, answer } = await next()
  expect(url).toBe('/tallora/lifestage/transition/7/cancel')
  answer(true)
  // The late save finds the wizard ended, answers `false` and sends nothing.
  expect([await cancelled, await late, sent.length]).toEqual([true, false, 0])
})
