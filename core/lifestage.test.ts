/*
 * Checks that times turn into words counted from a fixed day, that a stored draft ends up as the
 * request for its choices, and that transitions sort by time.
 */
import { expect, test } from 'vitest'
import { buildTransitionRequest, newestFirst, normalizeTransition, normalizeWizard, sinceInWords } from './lifestage'

// Seen from 10 March 2027, 2 March is 8 days back, one full week; 24 January is 45 days, one month
// of 30; 3 February 2026 is 400 days, one year of 365.
test.each([
  ['2027-03-10T23:59:00', '今天'],
  ['2027-03-09T00:00:00', '昨天'],
  ['2027-03-04T12:00:00', '6天前'],
  ['2027-03-02T12:00:00', '1周前'],
  ['2027-01-24T12:00:00', '1个月前'],
  ['2026-02-03T12:00:00', '1年前'],
  ['', '-'],
])('"%s" was %s', (time, text) => expect(sinceInWords(time, '2027-03-10')).toBe(text))

test('a draft goes on as it was left, and asks for what was chosen in it', () => {
  const draft = normalizeWizard({
    id: 7,
    wizardStep: 3,
    toStage: 'PARENT',
    newProfileName: ' 一家三口 ',
    selectedModules: ['diary', 'todo'],
    archiveCurrentProfile: false,
  })
  // The record says nothing of `isPrimary`, which therefore counts as true.
  expect(draft).toMatchObject({ transitionId: 7, currentStep: 3, isPrimary: true, totalSteps: 5 })
  expect(buildTransitionRequest(draft)).toEqual({
    toStage: 'PARENT',
    transitionType: 'MANUAL',
    transitionReason: '用户主动转换',
    createNewProfile: true,
    newProfileName: ' 一家三口 ',
    newProfileDescription: '',
    isPrimary: true,
    migrateData: false,
    dataToMigrate: [],
    archiveCurrentProfile: false,
    selectedModules: ['diary', 'todo'],
  })
})

test('the newest transition comes first; of one moment they keep their order', () => {
  const times = ['2027-01-02T08:00:00', '2027-01-03T08:00:00', '2027-01-02T08:00:00']
  // The place in `times` serves as the id, so the ids show where each one went.
  const transitions = times.map((createTime, id) => normalizeTransition({ id, createTime }))
  expect(newestFirst(transitions).map(({ id }) => id)).toEqual([1, 0, 2])
})
