/*
 * Makes weekly and monthly reports, lists them, and shares them by token. The figures are worked
 * out once, when a report is made, and stored with it, so later changes to the user's records
 * don't alter it. Both POST routes only settle the title and the days and leave the rest to
 * generate. A shared report is found by its token and then read in its owner's name.
 */
import { randomBytes } from 'node:crypto'
import { type Day, daysBetween } from '#core/date'
import { endOfMonth } from '#core/month'
import { monthlyTitle, reportFigures, weeklyTitle } from '#core/report'
import { sql } from '../database'
import { type Days, recordsIn } from '../days'
import { anything, day, firstYear, id, lastYear, oneOf, text, within } from '../fields'
import type { Owner } from '../owner'
import { records } from '../records'
import { refuse } from '../refusal'
import { routes } from '../routes'
import { survey } from '../survey'

/** Counts and sums alone: none of the user's words, and nothing about his health. */
const reports = records(
  'report',
  {
    type: oneOf('weekly', 'monthly'),
    title: text(100),
    startDate: day,
    endDate: day,
    figures: anything(1000),
    /** Whoever knows it sees the report. */
    token: text(100),
  },
  { backup: false },
)
type Report = ReturnType<typeof reports.get>

const about = ({ id, type, title, startDate, endDate, createTime }: Report) => ({
  id,
  type,
  title,
  startDate,
  endDate,
  generatedAt: createTime,
})
/**
 * The token is left out here and in about, so only the share route hands it out.
 */
const whole = (report: Report) => ({ ...about(report), figures: report.figures })

const figuresOf = survey('report', (user: Owner, days: Days) => reportFigures(recordsIn(user, days), user.today))

/**
 * The figures are awaited first; the function returned then saves the report and reads it back
 * without waiting for anything. Nothing is stored before that function is called.
 */
async function generate(user: Owner, report: { type: Report['type']; title: string; startDate: Day; endDate: Day }) {
  const figures = await figuresOf(user, { from: report.startDate, to: report.endDate })
  return () => whole(reports.get(user, reports.create(user, { ...report, figures })))
}

/**
 * The id in front tells the shared route which row to look at, and 24 random bytes add 32
 * characters that can't be guessed from it.
 */
const newToken = (id: number) => `${id}-${randomBytes(24).toString('base64url')}`

export default routes('/tallora/reports', {
  'GET /list': {
    query: reports.asked,
    run({ user, query }) {
      const { list, total } = reports.page(user, query)
      return { list: list.map(about), total }
    },
  },
  'POST /weekly': {
    body: { startDate: day.named('开始日期').required, endDate: day.named('结束日期').required },
    prepare({ user, body: { startDate, endDate } }) {
      const days = daysBetween(startDate, endDate)
      if (days < 0) refuse('结束日期不能早于开始日期')
      // A difference of exactly 365 days still passes.
      if (days > 365) refuse('一份报告最长一年')
      return generate(user, { type: 'weekly', title: weeklyTitle(startDate, endDate), startDate, endDate })
    },
  },
  'POST /monthly': {
    body: { year: within(firstYear, lastYear).named('年份').required, month: within(1, 12).named('月份').required },
    prepare({ user, body }) {
      // The month needs two digits to make a valid day: 2027 and 1 give "2027-01", and with it
      // 2027-01-01 to 2027-01-31.
      const month = `${body.year}-${String(body.month).padStart(2, '0')}`
      const days = { startDate: `${month}-01`, endDate: endOfMonth(month) }
      return generate(user, { type: 'monthly', title: monthlyTitle(month), ...days })
    },
  },
  'GET /:id': { query: { id }, run: ({ user, query }) => whole(reports.device.get(user, query.id)) },
  'POST /:id/share': {
    query: { id },
    run({ user, query }) {
      const { token } = reports.device.get(user, query.id)
      // A token is made at the first request only and returned unchanged afterwards; a new one
      // each time would break links already passed on.
      return token || reports.update(user, query.id, { token: newToken(query.id) }).token
    },
  },
  'GET /shared/:token': {
    open: true,
    query: { token: text(100) },
    run({ house, query: { token } }) {
      // The random part may contain a "-" too, so only what stands before the first one is taken
      // as the id.
      const id = Number(token.split('-')[0])
      const found = house.db.get<{ owner: number }>(sql`SELECT owner FROM report WHERE id = ${id} AND token = ${token}`)
      // The caller may not be signed in, so the report is read with the owner's id put in place of
      // the house's own. A wrong token and a deleted report get the same answer.
      return found ? whole(reports.get({ ...house, id: found.owner }, id)) : refuse('报告已删除')
    },
  },
  'DELETE /:id': { query: { id }, run: ({ user, query }) => reports.device.remove(user, query.id) },
})
