import { id, text } from '../fields'
import { records } from '../records'
import { routes } from '../routes'

const tickets = records(
  'support_ticket',
  {
    type: text(20).named('问题类型'),
    title: text(100).named('标题'),
    content: text(2000).named('问题描述').required,
    status: text(20).or('open').locked,
  },
  { filters: ['status'] },
)

export default routes('/tallora/community/help', {
  'POST /ticket': { body: tickets.sent, run: ({ user, body }) => tickets.create(user, body) },
  'GET /tickets': { query: tickets.asked, run: ({ user, query }) => tickets.list(user, query) },
  'GET /ticket/detail': { query: { id }, run: ({ user, query }) => tickets.get(user, query.id) },
})
