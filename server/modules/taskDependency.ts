import { sql } from '../database'
import { id } from '../fields'
import { isShown } from '../hidden'
import type { Owner } from '../owner'
import { records } from '../records'
import { refuse } from '../refusal'
import { routes } from '../routes'
import { tasks } from './task'

/** One task waits for another. */
const dependencies = records(
  'taskDependency',
  { taskId: id.partOf('task'), dependsOnTaskId: id.partOf('task') },
  { backup: '前置事项' },
)

/**
 * Whether a task waits for another one, be it through others; each waits for itself. CROSS: else the database would go
 * through all that he has, for each of them.
 */
const waitsFor = (user: Owner, taskId: number, other: number) =>
  user.db.get(sql`
    WITH RECURSIVE awaited(task) AS (
      VALUES (${taskId})
      UNION SELECT dependsOnTaskId FROM awaited CROSS JOIN taskDependency ON taskId = task
        WHERE owner = ${user.id} AND ${isShown('taskDependency')}
    ) SELECT task FROM awaited WHERE task = ${other}`) !== undefined

const pair = { taskId: id, dependsOnTaskId: id }

export default routes(
  '/tallora',
  routes('/task-dependency', {
    'GET /list': { query: { taskId: id }, run: ({ user, query }) => dependencies.find(user, query) },
    'POST /create': {
      body: pair,
      run: ({ user, body }) => {
        if (waitsFor(user, body.dependsOnTaskId, body.taskId)) refuse('事项之间不能互相等待')
        const known = dependencies.first(user, body)
        return known ?? dependencies.get(user, dependencies.create(user, body))
      },
    },
    'DELETE /delete': {
      query: pair,
      run: ({ user, query }) => dependencies.remove(user, dependencies.first(user, query)?.id ?? 0),
    },
    'GET /blocking-tasks': {
      query: { taskId: id },
      run: ({ user, query }) =>
        tasks.each(user, { id: dependencies.find(user, query).map(({ dependsOnTaskId }) => dependsOnTaskId) }),
    },
  }),
  routes('/task', {
    /** The tasks that wait for this one. */
    'GET /dependencies': {
      query: { taskId: id },
      run: ({ user, query }) => {
        const waiting = dependencies.find(user, { dependsOnTaskId: query.taskId })
        return tasks.each(user, { id: waiting.map(({ taskId }) => taskId) })
      },
    },
  }),
)
