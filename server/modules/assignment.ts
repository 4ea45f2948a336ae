/*
 * Stores assignments and lists the unfinished ones as overdue or upcoming. Both lists go through
 * due, which leaves out what is done and sorts by due date; the moment they compare with is
 * user.now, the owner's own clock.
 */
import { assignmentFields, assignmentStatus } from '#core/assignment'
import { addMinutes } from '#core/date'
import { type Sql, sql } from '../database'
import { id } from '../fields'
import type { Owner } from '../owner'
import { records } from '../records'
import { routes } from '../routes'

const { done } = assignmentStatus
const { status } = assignmentFields

/**
 * The step copies the course name from the schedule of the same owner; coalesce keeps the present
 * name where no schedule is found.
 */
const assignments = records('assignment', assignmentFields, {
  offline: true,
  steps: [
    db =>
      db.run(sql`UPDATE assignment SET courseName = coalesce((SELECT schedule.courseName FROM schedule
          WHERE schedule.id = courseId AND schedule.owner = assignment.owner), courseName)`),
  ],
})

/**
 * In minutes, as addMinutes takes it: 10080.
 */
const week = 7 * 24 * 60
/** Those to be handed in, the most urgent first. */
const due = (user: Owner, when: Sql) =>
  assignments.each(user, sql`status <> ${done} AND ${when}`, { order: sql`dueDate, id DESC` })

/**
 * BETWEEN includes both ends, so what is due exactly now is upcoming and not yet overdue.
 */
export default routes('/tallora/assignment', assignments.crud, {
  'GET /upcoming': { run: ({ user }) => due(user, sql`dueDate BETWEEN ${user.now} AND ${addMinutes(user.now, week)}`) },
  'GET /overdue': { run: ({ user }) => due(user, sql`dueDate < ${user.now}`) },
  'PUT /status': {
    query: { id, status: status.required },
    run: ({ user, query }) => assignments.device.update(user, query.id, { status: query.status }),
  },
})
