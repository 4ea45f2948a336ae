/*
 * Checks the limit on a user's own themes, that a known theme code makes no second theme, and that
 * unusable themes are refused.
 */
import { expect, test } from 'vitest'
import { themes } from '#core/theme'
import type { Fields } from '#core/value'
import { startServer } from '../testing'

const { person } = await startServer()
const colors = JSON.stringify(themes.sakura.colors)

test('a user has ten themes of his own at most, each under a name that no list sorts as a number', async () => {
  const [user, other] = [await person(), await person()]
  const create = (theme: object) => user('POST /tallora/custom-theme/create', { name: '我的', colors, ...theme })
  const list = async () => (await user<Fields[]>('GET /tallora/custom-theme/list')).data
  for (let i = 0; i < 10; i++) await create({})
  expect((await create({})).msg).toContain('最多可以创建 10 个自定义主题')
  const [{ id, themeCode } = {}] = await list()
  expect(themeCode).toMatch(/^theme_/)

  // Another user's attempt must fail, or the deletion that follows would prove nothing.
  expect((await other(`DELETE /tallora/custom-theme/delete?id=${id}`)).code).not.toBe(0)
  await user(`DELETE /tallora/custom-theme/delete?id=${id}`)
  // Nine themes are left. The first call fills the tenth place under the old code; the second
  // finds that code known, so the list holds ten and no limit is met.
  for (let i = 0; i < 2; i++) await create({ themeCode, name: '找回' })
  const found = await list()
  expect(found).toHaveLength(10)
  expect(found[0]).toMatchObject({ themeCode, name: '找回', colors })
})

// Each row spoils one field of a theme that is otherwise valid, so the refusal can only come from
// that field.
test.each([
  ['no name', { name: ' ' }],
  ['no JSON', { colors: '{' }],
  ['no colour', { colors: colors.replace('#ec4899', 'red') }],
  ['a foreign name', { themeCode: 'light' }],
])('a theme with %s is refused', async (_, theme) => {
  const user = await person()
  expect((await user('POST /tallora/custom-theme/create', { name: '我的', colors, ...theme })).code).not.toBe(0)
})
