import { memoTexts } from '#core/memo'
import { action } from '../actions'
import { flag, limited, text, whole, words } from '../fields'
import { records } from '../records'
import { routes } from '../routes'

const { title, content, tags } = memoTexts

export const memos = records(
  'memo',
  {
    title: limited(title),
    content: limited(content),
    category: text(50).or('default').named('分类'),
    color: text(20).named('颜色'),
    isPinned: flag,
    tags: limited(tags, words),
    sortOrder: whole,
  },
  { filters: ['category'], search: { title: ['title'] }, offline: true, title: memo => memo.title || memo.content },
)

action('create_memo', { content: memos.fields.content.required }, (user, memo) => memos.create(user, memo))

export default routes('/tallora/memo', memos.crud)
