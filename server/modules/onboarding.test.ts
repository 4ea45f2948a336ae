/*
 * Runs the onboarding routes against a started server whose clock stands still, so that the
 * completion time can be compared exactly. Each test takes its own person and sends its calls in
 * order, since later answers build on the rows that earlier ones left.
 */
import { expect, test } from 'vitest'
import { startServer } from '../testing'

const { person } = await startServer({ clock: () => Date.parse('2027-01-31T10:00:00Z') })
const save = 'PUT /tallora/onboarding/progress'

test('the guide ends with its last step, and an earlier one opens it again', async () => {
  const user = await person()
  expect((await user('GET /tallora/onboarding/progress')).data).toMatchObject({
    currentStep: 'welcome',
    selectedModules: [],
    complexityLevel: 1,
    completionPercentage: 0,
  })
  // The clock's 10:00 UTC is 18:00 for this user, as completion is noted in local time.
  const done = { completionPercentage: 100, completedAt: '2027-01-31T18:00:00', selectedModules: ['diary'] }
  // The client's own `skipped` must not get through: the answer still says false.
  const sent = { currentStep: 'complete', selectedModules: ['diary'], complexityLevel: 2, skipped: true, userId: 99 }
  expect((await user(save, sent)).data).toMatchObject({ ...done, complexityLevel: 2, skipped: false })
  // Without a step the guide stays finished, and level 0 must be stored although it is falsy.
  expect((await user(save, { complexityLevel: 0 })).data).toMatchObject({ ...done, complexityLevel: 0 })
  expect((await user(save, { currentStep: 'tips' })).data).toMatchObject({
    completionPercentage: 75,
    completedAt: null,
    completedSteps: ['welcome', 'modules'],
  })
  expect((await user('POST /tallora/onboarding/skip')).data).toMatchObject({ skipped: true, currentStep: 'tips' })
  expect((await user(save, { currentStep: 'dance' })).msg).toBe('步骤不正确')
  expect((await user('POST /tallora/onboarding/reset')).data).toMatchObject({ skipped: false, selectedModules: [] })
})

test('a feature gives its tip at the first visit only', async () => {
  const user = await person()
  const visit = async (feature: string) => {
    await user(`POST /tallora/onboarding/track?featureCode=${feature}`)
    return (await user(`GET /tallora/onboarding/tips?featureCode=${feature}&triggerType=FIRST_ACCESS`)).data
  }
  expect(await visit('TODO')).toMatchObject({ id: expect.any(String), steps: expect.any(Array) })
  expect([await visit('TODO'), await visit('MEMO')]).toEqual([null, null])
  await user('POST /tallora/onboarding/discover?featureCode=MEMO')
  expect((await user('GET /tallora/onboarding/undiscovered')).data).toMatchObject([{ featureCode: 'TODO', count: 2 }])
})
