/*
 * Checks over the server's routes that books and notes reach their owner alone, and that notes are
 * listed by book. Two books are made so that a note showing up under the wrong one would be
 * noticed.
 */
import { expect, test } from 'vitest'
import { startServer } from '../testing'

const { person } = await startServer()

test('a reading log shows its owner his books and the notes of each', async () => {
  const [user, other] = [await person(), await person()]
  const make = async (title: string) => (await user<number>('POST /tallora/plugin/reading/book/create', { title })).data
  const [bookId, second] = [await make('百年孤独'), await make('深度工作')]
  await user('POST /tallora/plugin/reading/note', { bookId, page: 12, content: '多年以后' })
  const notes = async (id: number) => (await user(`GET /tallora/plugin/reading/notes?bookId=${id}`)).data
  expect([await notes(bookId), await notes(second)]).toMatchObject([[{ page: 12, content: '多年以后' }], []])
  expect((await other('GET /tallora/plugin/reading/books')).data).toEqual([])
  // A stranger who knows the book's id still can't attach a note to it.
  expect((await other('POST /tallora/plugin/reading/note', { bookId, content: 'x' })).code).not.toBe(0)
})
