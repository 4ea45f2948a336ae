/*
 * Checks how the first-run guide moves between its steps, and what a missing or sparse record
 * becomes when it is normalized.
 */
import { expect, test } from 'vitest'
import { isOnboardingDone, normalizeOnboarding, stepAfter, stepBefore } from './onboarding'

test.each([
  ['welcome', 'welcome', 'modules'],
  ['tips', 'modules', 'complete'],
  ['complete', 'tips', 'complete'],
  ['dance', 'welcome', 'complete'],
])('from %s the guide goes back to %s and on to %s', (step, before, after) =>
  expect([stepBefore(step), stepAfter(step)]).toEqual([before, after]),
)

test('a new user begins in the middle, and a level that nobody chose stays open', () => {
  expect(normalizeOnboarding()).toMatchObject({ currentStep: 'welcome', complexityLevel: 1, selectedModules: [] })
  // Null passes through, because the default in the destructuring of `normalizeOnboarding` steps
  // in only for undefined.
  expect(normalizeOnboarding({ complexityLevel: null }).complexityLevel).toBeNull()
  expect(isOnboardingDone(normalizeOnboarding({ skipped: true, completionPercentage: 25 }))).toBe(true)
})
