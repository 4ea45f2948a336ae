/*
 * Checks the two due lists and the status route over HTTP, with the server's clock held at one
 * moment so that "overdue" can be told to the minute.
 */
import { expect, test } from 'vitest'
import { type Assignment, buildAssignmentPayload } from '#core/assignment'
import { startServer } from '../testing'

const { person } = await startServer({ clock: () => Date.UTC(2027, 0, 10, 4) }) // noon where the user is

test('assignments are due by the clock of their owner, and done by one call', async () => {
  const user = await person()
  const add = async (dueDate: string, more = {}) => {
    const payload = buildAssignmentPayload({ title: '作业', dueDate, ...more })
    return (await user<number>('POST /tallora/assignment/create', payload)).data
  }
  const read = async (route: string) =>
    (await user<Assignment[]>(`GET /tallora/assignment/${route}`)).data.map(({ id }) => id)
  // One minute before the user's noon is overdue, one minute after is upcoming. Compared with the
  // UTC hour, 4, both would be upcoming.
  const late = await add('2027-01-10 11:59:00', { courseId: 7 })
  const soon = await add('2027-01-10 12:01:00')
  // Without a due date it must appear in neither list.
  await add('')
  expect([await read('overdue'), await read('upcoming')]).toEqual([[late], [soon]])

  await user(`PUT /tallora/assignment/status?id=${late}&status=2`)
  expect(await read('overdue')).toEqual([])
  expect((await user(`PUT /tallora/assignment/status?id=${late}&status=3`)).msg).toBe('状态不正确')
})
