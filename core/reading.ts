/*
 * Turns values of unknown shape into books and notes with fixed fields, and derives progress from
 * a book's two page counts. A book carries no status: bookStatus works it out, filterBooks selects
 * by it and readingStats counts what is selected, so a change to that one rule reaches them all.
 */
import { type DateTime, toDateTimeString } from './date'
import { fieldsOf, type Id, idOf, percentOf, textOf, toNumber } from './value'

export interface Book {
  id: Id
  title: string
  author: string
  /** A picture's address. */
  cover: string
  category: string
  rating: number
  currentPage: number
  totalPages: number
}

export interface BookNote {
  id: Id
  page: number
  content: string
  createdAt: DateTime
}

export function normalizeBook(value: unknown): Book {
  const { id, title, author, cover, category, rating, currentPage, totalPages } = fieldsOf(value)
  return {
    id: idOf(id),
    title: textOf(title),
    author: textOf(author),
    cover: textOf(cover),
    category: textOf(category),
    rating: toNumber(rating),
    currentPage: toNumber(currentPage),
    totalPages: toNumber(totalPages),
  }
}

export function normalizeBookNote(value: unknown): BookNote {
  const { id, page, content, createdAt, createTime } = fieldsOf(value)
  return {
    id: idOf(id),
    page: toNumber(page),
    content: textOf(content),
    createdAt: toDateTimeString(createdAt || createTime),
  }
}

type Progress = Pick<Book, 'currentPage' | 'totalPages'>

/**
 * Page 0 is checked first, so 0 of 0 is unread. A begun book with 0 total pages comes out as
 * finished, since 5 >= 0; filterBooks therefore also asks for totalPages > 0.
 */
export function bookStatus({ currentPage, totalPages }: Progress) {
  if (!currentPage) return 'unread'
  return currentPage >= totalPages ? 'finished' : 'reading'
}

/**
 * A current page beyond the last, as 320 of 300, stays at 100.
 */
export const bookPercent = ({ currentPage, totalPages }: Progress) => Math.min(100, percentOf(currentPage, totalPages))

export const readingFilters = [
  { value: 'all', text: '全部' },
  { value: 'reading', text: '阅读中' },
  { value: 'finished', text: '已完成' },
  { value: 'unread', text: '未开始' },
] as const
export type ReadingFilter = (typeof readingFilters)[number]['value']

/** Nobody knows how far a book is whose pages weren't counted: once begun, it stands under "全部" alone. */
export const filterBooks = (books: readonly Book[], filter: ReadingFilter) =>
  books.filter(
    book => filter === 'all' || (bookStatus(book) === filter && (filter === 'unread' || book.totalPages > 0)),
  )

/**
 * A begun book without a page count is in neither count; the page sum includes books not yet
 * begun.
 */
export const readingStats = (books: readonly Book[]) => ({
  reading: filterBooks(books, 'reading').length,
  finished: filterBooks(books, 'finished').length,
  totalPages: books.reduce((sum, { totalPages }) => sum + totalPages, 0),
})
