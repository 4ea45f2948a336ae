/*
 * Keeps a user's books and the notes he takes on them, as two kinds of records with a route each
 * to list and to create. The field definitions also check the request bodies, through sent.
 */
import { id, number, text, whole } from '../fields'
import { records } from '../records'
import { routes } from '../routes'

const books = records(
  'book',
  {
    title: text(200).named('书名').required,
    author: text(100).named('作者'),
    cover: text(200).named('封面'),
    category: text(50).named('分类'),
    rating: number.named('评分'),
    currentPage: whole.named('页码'),
    totalPages: whole.named('总页数'),
  },
  { backup: '书籍' },
)
/**
 * A note hangs on a book through bookId, so the name given to partOf has to match the one the
 * books are registered under.
 */
const notes = records(
  'bookNote',
  {
    bookId: id.partOf('book'),
    page: whole.named('页码'),
    content: text(5000).named('笔记').required,
  },
  { backup: '读书笔记' },
)

/** The app shows them; no page of it writes them yet. */
export default routes('/tallora/plugin/reading', {
  'GET /books': { run: ({ user }) => books.each(user) },
  'POST /book/create': { body: books.sent, run: ({ user, body }) => books.create(user, body) },
  'GET /notes': { query: { bookId: id }, run: ({ user, query }) => notes.each(user, { bookId: query.bookId }) },
  'POST /note': { body: notes.sent, run: ({ user, body }) => notes.create(user, body) },
})
