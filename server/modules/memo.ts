import { textLimits } from '#core/limits'
import { action } from '../actions'
import { flag, text, whole, words } from '../fields'
import { records } from '../records'
import { routes } from '../routes'

const { title, content, tags } = textLimits.memo

const memos = records(
  'memo',
  {
    title: text(title.longest).named(title.name),
    content: text(content.longest).named(content.name),
    category: text(50).or('default').named('分类'),
    color: text(20).named('颜色'),
    isPinned: flag,
    tags: words(tags.longest).named(tags.name),
    sortOrder: whole,
  },
  { filters: ['category'], search: { title: ['title'] }, trash: 2, title: memo => memo.title || memo.content },
)

action('create_memo', { content: memos.fields.content.required }, (user, memo) => memos.create(user, memo))

export default routes('/tallora/memo', memos.crud)
