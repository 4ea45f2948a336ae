/*
 * Keeps memos as records with CRUD routes, and lets an automation rule write one that needs
 * nothing but content.
 */
import { memoFields } from '#core/memo'
import { action } from '../actions'
import { records } from '../records'
import { routes } from '../routes'

export const memos = records('memo', memoFields, {
  filters: ['category'],
  search: { title: ['title'] },
  offline: true,
  // A memo without a title goes by its content, for example in the trash.
  title: memo => memo.title || memo.content,
})

action('create_memo', { content: memos.fields.content.required }, (user, memo) => memos.create(user, memo))

export default routes('/tallora/memo', memos.crud)
