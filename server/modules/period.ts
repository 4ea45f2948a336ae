/*
 * Keeps a person's periods as encrypted records and works out forecasts, summaries and patterns
 * from them. The derived routes go through `from`, which normalizes the records, passes them
 * through `asExpected` and hands the whole list to one function of the core. Reminders take the
 * same steps on their own, because they need the forecast itself and not an answer to a request.
 * Dates are judged by the user's own today.
 */
import { addDays } from '#core/date'
import { addMonths, dayTitle, monthOf } from '#core/month'
import { normalizePeriod, type PeriodRecord, periodFields } from '#core/period'
import { asExpected, predictPeriod } from '#core/period-cycle'
import { normalizePeriodSettings } from '#core/period-settings'
import { moodPatterns, periodTrends, summarizePeriods, symptomPatterns } from '#core/period-summary'
import { daysAt, periodReminders } from '#core/reminder'
import { fieldsOf } from '#core/value'
import { day, firstYear, lastYear, within } from '../fields'
import { summary } from '../long'
import type { Owner } from '../owner'
import { records } from '../records'
import { reminds } from '../reminders'
import { routes } from '../routes'

const periods = records('period', periodFields, {
  offline: true,
  encrypted: '生理期记录',
  // With an end the title reads like '11月3日 - 11月8日'; while the period is still open it is '11月3日
  // 开始'.
  title: ({ startDate, endDate }) => `${dayTitle(startDate)}${endDate ? ` - ${dayTitle(endDate)}` : ' 开始'}`,
  most: 1000,
})

/** What follows from all of them. */
const from = (user: Owner, sumUp: (all: readonly PeriodRecord[]) => unknown) =>
  summary(
    () => periods.each(user),
    normalizePeriod,
    all => sumUp(asExpected(all)),
  )

reminds('PERIOD', (user, span, config) => {
  const chosen = normalizePeriodSettings(fieldsOf(config).periodReminders)
  // The records are read and the forecast made just when the chosen time of day falls into the
  // span; otherwise that work would be wasted.
  const prediction = daysAt(chosen.reminderTime, span).length
    ? predictPeriod(asExpected(periods.find(user).map(normalizePeriod)))
    : null
  // There may be no forecast even then, for instance with nothing recorded.
  return prediction ? periodReminders(prediction, chosen) : []
})

const month = { year: within(firstYear, lastYear).named('年份').required, month: within(1, 12).named('月份').required }
/**
 * Reading and generating a summary share this: both compute it anew from the records, so there is
 * no saved summary to keep in step.
 */
const monthly = {
  query: month,
  // The month is padded to two digits, so 2027 and 2 become '2027-02', the form in which months
  // are compared.
  run: ({ user, query }: { user: Owner; query: { year: number; month: number } }) =>
    from(user, all => summarizePeriods(all, `${query.year}-${String(query.month).padStart(2, '0')}`, user.today)),
}
const lately = { months: within(1, 120).or(6) }

export default routes('/tallora/period', periods.crud, {
  'GET /prediction': { run: ({ user }) => from(user, predictPeriod) },
  'GET /fertile-window': { run: ({ user }) => from(user, all => predictPeriod(all)?.fertileWindow) },
  'GET /summary': monthly,
  'POST /generate-summary': monthly,
  'GET /summary-list': {
    query: { startDate: day, endDate: day },
    // Without dates, the months run from that of 180 days ago to the present one.
    run({ user, query }) {
      const last = monthOf(query.endDate ?? user.today)
      const first = monthOf(query.startDate ?? addDays(user.today, -180))
      // Counts back from the last month, so the newest comes first, and stops at 120 however early
      // the start is. Months written as '2027-02' compare correctly as text. A start after the end
      // leaves an empty list.
      const months = [...Array(120).keys()].map(i => addMonths(last, -i)).filter(each => each >= first)
      return from(user, all => months.map(each => ({ month: each, ...summarizePeriods(all, each, user.today) })))
    },
  },
  'GET /trends': {
    query: lately,
    run: ({ user, query }) => from(user, all => periodTrends(all, query.months, user.today)),
  },
  'GET /symptom-patterns': {
    query: lately,
    run: ({ user, query }) => from(user, all => symptomPatterns(all, query.months, user.today)),
  },
  'GET /mood-patterns': {
    query: lately,
    run: ({ user, query }) => from(user, all => moodPatterns(all, query.months, user.today)),
  },
})
