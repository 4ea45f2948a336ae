/*
 * Checks state, percentage, filter and totals of books, with one read past its end and one without
 * a length.
 */
import { expect, test } from 'vitest'
import { bookPercent, bookStatus, filterBooks, normalizeBook, readingStats } from './reading'

const books = [
  { currentPage: 0, totalPages: 200 },
  { currentPage: 2, totalPages: 3 },
  { currentPage: 350, totalPages: 300 },
  { currentPage: 10 },
].map(normalizeBook)

test('a book is unread, being read or finished; without a number of pages it stands under no state', () => {
  expect(books.map(bookStatus)).toEqual(['unread', 'reading', 'finished', 'finished'])
  expect(books.map(bookPercent)).toEqual([0, 67, 100, 0])
  // The book without a length is only under 'all', though `bookStatus` calls it finished.
  const found = (['all', 'unread', 'reading', 'finished'] as const).map(filter => filterBooks(books, filter).length)
  expect(found).toEqual([4, 1, 1, 1])
  // Pages are the lengths of all books, unread ones too: 200 + 3 + 300.
  expect(readingStats(books)).toEqual({ reading: 1, finished: 1, totalPages: 503 })
})
