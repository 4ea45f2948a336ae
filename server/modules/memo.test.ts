/*
 * Checks memos through the routes of a running server: searching, paging, partial updates, the
 * title in the trash, and a memo written by an automation rule.
 */
import { expect, test } from 'vitest'
import { buildMemoPayload } from '#core/memo'
import { ruleOf, startServer } from '../testing'

const { person } = await startServer()

test('memos are found by title and category, page by page, and keep what an update leaves out', async () => {
  const user = await person()
  const make = async (memo: object) =>
    (await user<number>('POST /tallora/memo/create', buildMemoPayload({ content: '内容', ...memo }))).data
  const [first, second] = [await make({ title: '会议一', tags: ['工作'] }), await make({ title: '会议二' })]
  await make({ title: '会议三', category: 'work' })
  const query = 'title=会议&category=default&pageNo=2&pageSize=1'
  // Three titles match, but the third memo is in another category, so the total is 2. The newest
  // comes first, which puts the first memo on page two.
  expect((await user(`GET /tallora/memo/list?${query}`)).data).toMatchObject({ list: [{ id: first }], total: 2 })

  // Sends nothing but the pin; title, content and tags have to survive. The tags were given as a
  // list and are read back as text.
  expect((await user('PUT /tallora/memo/update', { id: first, isPinned: true })).code).toBe(0)
  const pinned = { title: '会议一', content: '内容', tags: '工作', isPinned: true }
  expect((await user(`GET /tallora/memo/detail?id=${first}`)).data).toMatchObject(pinned)

  await user('PUT /tallora/memo/update', { id: second, title: '' })
  await user(`DELETE /tallora/memo/delete?id=${second}`)
  // The title was emptied before the memo was deleted, so the trash shows its content instead.
  expect((await user('GET /tallora/trash?dataType=2')).data).toMatchObject([{ dataTitle: '内容' }])
})

test('a rule writes a memo', async () => {
  const user = await person()
  const { run } = await ruleOf(user, 'task_completed', { type: 'create_memo', config: { content: '写总结' } })
  expect((await run()).msg).toBe('')
  expect((await user('GET /tallora/memo/list')).data).toMatchObject([{ content: '写总结', category: 'default' }])
})
