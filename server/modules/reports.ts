import { randomBytes } from 'node:crypto'
import { type Day, daysBetween } from '#core/date'
import { endOfMonth } from '#core/month'
import { monthlyTitle, reportFigures, weeklyTitle } from '#core/report'
import { sql } from '../database'
import { countDays } from '../days'
import { anything, day, id, oneOf, text, within } from '../fields'
import { records } from '../records'
import { refuse } from '../refusal'
import { type Call, routes } from '../routes'

/** Counts and sums alone: none of the user's words, and nothing about his health. */
const reports = records('report', {
  type: oneOf('weekly', 'monthly'),
  title: text(100),
  startDate: day,
  endDate: day,
  figures: anything(1000),
  /** Whoever knows it sees the report. */
  token: text(100),
})
type Report = ReturnType<typeof reports.get>

const about = ({ id, type, title, createTime }: Report) => ({ id, type, title, generatedAt: createTime })
const whole = (report: Report) => {
  const { startDate, endDate, figures } = report
  return { ...about(report), startDate, endDate, figures }
}

async function generate(
  call: Call<object, object, false>,
  report: { type: Report['type']; title: string; startDate: Day; endDate: Day },
) {
  const { user } = call
  const { startDate: from, endDate: to } = report
  const figures = await countDays(call, { from, to }, found => reportFigures(found, user.today))
  return () => whole(reports.get(user, reports.create(user, { ...report, figures })))
}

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
    prepare(call) {
      const { startDate, endDate } = call.body
      const days = daysBetween(startDate, endDate)
      if (days < 0) refuse('结束日期不能早于开始日期')
      if (days > 365) refuse('一份报告最长一年')
      return generate(call, { type: 'weekly', title: weeklyTitle(startDate, endDate), startDate, endDate })
    },
  },
  'POST /monthly': {
    body: { year: within(1970, 2999).named('年份').required, month: within(1, 12).named('月份').required },
    prepare(call) {
      const month = `${call.body.year}-${String(call.body.month).padStart(2, '0')}`
      const days = { startDate: `${month}-01`, endDate: endOfMonth(month) }
      return generate(call, { type: 'monthly', title: monthlyTitle(month), ...days })
    },
  },
  'GET /:id': { query: { id }, run: ({ user, query }) => whole(reports.device.get(user, query.id)) },
  'POST /:id/share': {
    query: { id },
    run({ user, query }) {
      const { token } = reports.device.get(user, query.id)
      return token || reports.update(user, query.id, { token: newToken(query.id) }).token
    },
  },
  'GET /shared/:token': {
    open: true,
    query: { token: text(100) },
    run({ house, query: { token } }) {
      const id = Number(token.split('-')[0])
      const found = house.db.get<{ owner: number }>(sql`SELECT owner FROM report WHERE id = ${id} AND token = ${token}`)
      return found ? whole(reports.get({ ...house, id: found.owner }, id)) : refuse('报告已删除')
    },
  },
  'DELETE /:id': { query: { id }, run: ({ user, query }) => reports.device.remove(user, query.id) },
})
