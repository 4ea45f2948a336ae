import { assignmentStatus, assignmentTexts } from '#core/assignment'
import { addMinutes } from '#core/date'
import { type Sql, sql } from '../database'
import { dateTime, id, limited, oneOf } from '../fields'
import type { Owner } from '../owner'
import { records } from '../records'
import { routes } from '../routes'

const { title, courseName, description } = assignmentTexts
const { open, started, done } = assignmentStatus

const status = oneOf(open, started, done).named('状态')

const assignments = records(
  'assignment',
  {
    courseId: id.tiedTo('schedule'),
    courseName: limited(courseName),
    title: limited(title).required,
    description: limited(description),
    dueDate: dateTime.named('截止日期'),
    status,
  },
  { offline: true },
)

const week = 7 * 24 * 60
/** Those to be handed in, the most urgent first. */
const due = (user: Owner, when: Sql) =>
  assignments.each(user, sql`status <> ${done} AND ${when}`, { order: sql`dueDate, id DESC` })

export default routes('/tallora/assignment', assignments.crud, {
  'GET /upcoming': { run: ({ user }) => due(user, sql`dueDate BETWEEN ${user.now} AND ${addMinutes(user.now, week)}`) },
  'GET /overdue': { run: ({ user }) => due(user, sql`dueDate < ${user.now}`) },
  'PUT /status': {
    query: { id, status: status.required },
    run: ({ user, query }) => assignments.device.update(user, query.id, { status: query.status }),
  },
})
