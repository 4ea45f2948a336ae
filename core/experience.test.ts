/*
 * Each row makes one gain or loss on a partial record, which `normalizeExperience` fills up, and
 * compares the outcome.
 */
import { expect, test } from 'vitest'
import { gainXp, loseXp, normalizeExperience } from './experience'

const today = '2026-12-20'
/**
 * The form of `toDateString`, in which `onDay` writes the day.
 */
const lastEarnDate = 'Sun Dec 20 2026'
const gain = (record: object) => gainXp(normalizeExperience(record), today)
const lose = (record: object) => loseXp(normalizeExperience(record))

// 250 points and one more are 251: two levels up, 51 left. A row that expects undefined means that
// the record must not change.
test.each([
  ['the first point', gain({}), { level: 1, xp: 1, dailyXpEarned: 1, lastEarnDate, totalCompleted: 1 }],
  ['the last one of a level', gain({ level: 3, xp: 99 }), { level: 4, xp: 0 }],
  ['more than a level holds', gain({ xp: 250 }), { level: 3, xp: 51 }],
  ['the tenth of a day', gain({ dailyXpEarned: 9, lastEarnDate }), { dailyXpEarned: 10 }],
  ['the eleventh', gain({ dailyXpEarned: 10, lastEarnDate }), undefined],
  ['the first of another day', gain({ dailyXpEarned: 10, lastEarnDate: 'Sat Dec 19 2026' }), { dailyXpEarned: 1 }],
  ['a point taken back', lose({ xp: 5, dailyXpEarned: 7 }), { xp: 4, dailyXpEarned: 7, totalOverdue: 1 }],
  ['none to take', lose({ level: 5, xp: 0 }), undefined],
])('%s', (_name, changed, expected) => {
  // Only the fields a row names are compared.
  if (expected) expect(changed).toMatchObject(expected)
  else expect(changed).toBeUndefined()
})
