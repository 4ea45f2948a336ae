import { assignmentStatus, assignmentsUnder, assignmentTexts, normalizeAssignment } from '#core/assignment'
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

const all = (user: Owner) => assignments.find(user).map(normalizeAssignment)

export default routes('/tallora/assignment', assignments.crud, {
  'GET /upcoming': { run: ({ user }) => assignmentsUnder('upcoming', all(user), user.now) },
  'GET /overdue': { run: ({ user }) => assignmentsUnder('overdue', all(user), user.now) },
  'PUT /status': {
    query: { id, status: status.required },
    run: ({ user, query }) => assignments.device.update(user, query.id, { status: query.status }),
  },
})
