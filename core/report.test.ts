/*
 * Pins down how reports are told apart, titled and counted, with reports that share their days and
 * differ in type or moment of making.
 */
import { expect, test } from 'vitest'
import { dateLanguage } from './month'
import { countSince, madeAt, normalizeReport, reportTitle } from './report'

const report = (generatedAt: string, type = 'weekly') =>
  normalizeReport({ type, title: '周报', startDate: '2026-12-27', endDate: '2027-01-02', generatedAt })

test('two reports of the same days are told apart, and their days are called in the user’s language', () => {
  const [one, other] = [report('2027-01-02T19:00:05'), report('2027-01-02T19:00:41')]
  expect(madeAt(one)).not.toBe(madeAt(other))
  const { read } = dateLanguage
  dateLanguage.read = () => 'en-US'
  const titles = [one, report('', 'monthly'), report('', 'custom')].map(reportTitle)
  // Restored before the expectation, so that a failing one doesn't leave English set for later
  // tests.
  dateLanguage.read = read
  expect(titles).toEqual(['Dec 27, 2026 - Jan 2, 2027 周报', 'Dec 2026 月报', '周报'])
})

test('a month counts from its first day', () => {
  // Compared as texts: "2027-01-01T00:00:00" is longer than "2027-01-01" and so counts.
  const reports = ['2026-12-31T23:59:00', '2027-01-01T00:00:00'].map(at => report(at))
  expect(countSince(reports, '2027-01-01')).toBe(1)
})
