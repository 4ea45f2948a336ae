// A space with its pages: written in a tunnel, read by others, and gone when its maker says so.
import type { Page } from '@playwright/test'
import { button, card, dialog, expect, installed, keys, signIn, test, top, type } from './fixture'

const choose = (page: Page, name: string) => dialog(page).getByRole('button', { name, exact: true }).click()
/** A new block is open for typing: what is typed at once goes into it. */
async function add(page: Page, kind: string, content = '') {
  await button(page, /添加内容块/).click()
  await choose(page, kind)
  if (content) await write(page, content)
  await expect(dialog(page)).toBeHidden()
}
async function write(page: Page, content: string) {
  await expect(dialog(page, '编辑内容块').getByPlaceholder('输入内容')).toBeFocused()
  await page.keyboard.type(content)
  await choose(page, '保存')
  await expect(top(page).getByText(content)).toBeInViewport()
}

test('a space made in a tunnel is read by others while it is public, and its deleted page comes back', async ({
  page,
  server,
  context,
  browser,
}) => {
  const { ask } = await signIn(page, server.address)
  await installed(page)
  await type(page, '/pages/workspace/index')
  await expect(top(page)).toContainText('还没有工作空间')
  await context.setOffline(true)

  await button(page, /新建空间/).click()
  await dialog(page).getByPlaceholder('输入空间名称').fill('旅行')
  await dialog(page).getByRole('switch').first().click()
  await dialog(page).getByRole('button', { name: '创建' }).dblclick()
  await expect(card(page, '旅行')).toHaveCount(1)
  await card(page, '旅行').getByText('旅行').click()
  await button(page, '新建页面').first().click()
  await dialog(page).getByPlaceholder('输入页面标题').fill('行李')
  await dialog(page).getByRole('button', { name: '创建' }).dblclick()
  await button(page, /行李/).click()
  await expect(top(page)).toContainText('此页面还没有内容')

  await add(page, '折叠块', '衣服')
  await button(page, '更多：衣服').click()
  await choose(page, '在里面添加内容块')
  await choose(page, '待办事项')
  await write(page, '雨衣')
  await top(page).getByRole('checkbox', { name: '雨衣' }).click()
  await expect(top(page).getByRole('checkbox', { name: '雨衣' })).toBeChecked()
  await add(page, '分隔线')
  await button(page, '更多：分隔线').click()
  await choose(page, '删除')
  await page.getByRole('button', { name: '确定' }).click()
  await expect(button(page, '更多：分隔线')).toHaveCount(0)

  // the app ends while something is being written
  const edit = async () => {
    await button(page, '更多：雨衣').click()
    await choose(page, '编辑')
  }
  await edit()
  await dialog(page).getByPlaceholder('输入内容').fill('雨衣和伞')
  await expect.poll(() => keys(page)).toContainEqual(expect.stringContaining('form:'))
  await page.reload()
  await button(page, '▶ 衣服').click()
  await expect(top(page).getByRole('checkbox', { name: '雨衣' })).toBeChecked()
  await edit()
  await page.getByRole('button', { name: '继续编辑' }).click()
  await choose(page, '保存')
  await expect(top(page)).toContainText('雨衣和伞')
  await context.setOffline(false)
  await expect.poll(() => ask('block/list')).toHaveLength(2)

  const others = await browser.newContext()
  const other = await others.newPage()
  await signIn(other, server.address)
  await type(other, '/pages/workspace/public')
  await button(other, /旅行/).click()
  await button(other, /行李/).click()
  await button(other, '▶ 衣服').click()
  await expect(top(other)).toContainText('雨衣')
  await expect(button(other, /更多|添加|编辑/)).toHaveCount(0)

  await type(page, '/pages/workspace/index')
  await card(page, '旅行').getByRole('button', { name: '编辑' }).click()
  await dialog(page).getByRole('switch').first().click()
  await choose(page, '保存')
  await expect.poll(() => ask('workspace/list')).toMatchObject([{ isPublic: false }])
  await expect(top(other)).toContainText('页面不存在')
  await others.close()

  const [{ id }] = await ask('page/list')
  await type(page, `/pages/workspace/page?id=${id}`)
  await button(page, /编辑页面/).click()
  await choose(page, '删除页面')
  await page.getByRole('button', { name: '确定' }).click()
  await expect(page).toHaveURL(/workspace\/index$/)
  expect(await ask('page/list')).toEqual([])
  await type(page, '/pages/trash/trash')
  await button(page, /恢复/).first().click()
  await expect.poll(() => ask('block/list')).toHaveLength(2)
  await type(page, `/pages/workspace/page?id=${id}`)
  await expect(top(page)).toContainText('衣服')
})

test('a page made in a tunnel brings back its space, which another phone has deleted', async ({
  page,
  server,
  context,
  browser,
}) => {
  const { mobile, ask, make } = await signIn(page, server.address)
  await type(page, '/pages/workspace/index')
  await expect(top(page)).toContainText('还没有工作空间')
  await make('workspace', { name: '旅行' })
  await card(page, '旅行').getByText('旅行').click() // it hears what is new
  await expect(top(page)).toContainText('还没有页面')
  await context.setOffline(true)
  await button(page, '新建页面').first().click()
  await dialog(page).getByPlaceholder('输入页面标题').fill('路线')
  await choose(page, '创建')
  await expect(button(page, /路线/)).toBeVisible()

  const others = await browser.newContext()
  const other = await others.newPage()
  await signIn(other, server.address, mobile)
  await type(other, '/pages/workspace/index')
  await button(other, '删除：旅行').click()
  await choose(other, '确定')
  await expect.poll(() => ask('workspace/list')).toEqual([])
  // it hears of that before it has sent anything, and shows what was written there all the same
  const heard = page.waitForResponse('**/workspace/list*')
  await page.route('**/page/create*', async route => {
    await heard
    await expect(button(page, /路线/)).toBeVisible()
    await route.continue()
  })
  await context.setOffline(false)
  await expect.poll(() => ask('page/list')).toHaveLength(1)
  await expect(button(page, /路线/)).toBeVisible()
  await others.close()
})

test('each new line stands last on two phones, though the clock of one is a minute ahead', async ({
  page,
  server,
  browser,
}) => {
  const { mobile, ask, make } = await signIn(page, server.address)
  await make('workspace', { name: '旅行' })
  const [space] = await ask('workspace/list')
  await make('page', { workspaceId: space.id, title: '行李' })
  const [{ id }] = await ask('page/list')
  const others = await browser.newContext()
  await others.addInitScript(() => {
    const { now } = Date
    Date.now = () => now() + 60_000
  })
  const ahead = await others.newPage()
  await signIn(ahead, server.address, mobile)
  for (const phone of [page, ahead]) await type(phone, `/pages/workspace/page?id=${id}`)

  const lines = (phone: Page) => top(phone).locator('[data-block]').allInnerTexts()
  const written: string[] = []
  for (const phone of [ahead, page, ahead, page, page]) {
    written.push(`第${written.length + 1}行`)
    await add(phone, '文本', written.at(-1))
    for (const each of [page, ahead]) await expect.poll(() => lines(each)).toEqual(written)
  }
  const blocks: { sortOrder: number }[] = await ask('block/list')
  expect(Math.max(...blocks.map(({ sortOrder }) => sortOrder))).toBeLessThan(Date.now() + 30_000)
  await others.close()
})

test('a new phone shows a page, and takes a tick there, before it has all of them', async ({
  page,
  server,
  context,
  browser,
}) => {
  const { ask, make } = await signIn(page, server.address)
  await make('workspace', { name: '旅行' })
  const [space] = await ask('workspace/list')
  await make('page', { workspaceId: space.id, title: '行李' })
  const [{ id }] = await ask('page/list')
  for (const content of ['雨衣', '帽子']) await make('block', { pageId: id, blockType: 'todo', content })
  const phone = await browser.newContext({ storageState: await context.storageState() })
  const other = await phone.newPage()
  let come = () => {}
  const all = new Promise<void>(resolve => (come = resolve))
  await other.route(/\/block\/list(\?|$)/, async route => {
    await all
    await route.continue()
  })
  await other.goto(`${server.address}/#/pages/workspace/page?id=${id}`)
  const coat = top(other).getByRole('checkbox', { name: '雨衣' })
  await coat.click()
  await expect(coat).toBeChecked()
  await expect.poll(async () => JSON.stringify(await ask('block/list'))).toContain('"isChecked":true')
  await make('block', { pageId: id, blockType: 'todo', content: '地图' })
  come()
  await expect(top(other).getByRole('checkbox')).toHaveCount(3)
  await expect(coat).toBeChecked()
  await phone.close()
})
