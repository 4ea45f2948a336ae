// Notes taken on the way, with and without a network.
import type { Page } from '@playwright/test'
import { button, card, dialog, expect, installed, seeToast, signIn, test, titles, top, type } from './fixture'

const open = (page: Page, route: string) => type(page, `/pages/memo/${route}`)

async function write(page: Page, title: string, content = '') {
  await dialog(page).getByPlaceholder('标题').fill(title)
  await dialog(page).getByPlaceholder('备忘内容...').fill(content)
  // The second click of the double click must not save the memo again; the exact lists of titles
  // checked later would show it twice.
  await dialog(page).getByRole('button', { name: '完成' }).dblclick()
  await expect(dialog(page)).toBeHidden()
}

test('memos are written, found, pinned, coloured and deleted, half of it in a tunnel', async ({
  page,
  server,
  context,
}) => {
  const { ask } = await signIn(page, server.address)
  await installed(page)
  await open(page, 'list')
  for (const [title, content] of [
    ['旧的', ''],
    ['会议', 'q2 目标'],
  ] as const) {
    await button(page, '新建备忘录').click()
    await write(page, title, content)
  }

  await context.setOffline(true)
  await button(page, '新建备忘录').click()
  await dialog(page).getByRole('button', { name: '颜色2' }).click()
  await write(page, '', '写信')
  await expect(card(page, '无标题')).toContainText('待同步')
  await card(page, '会议').getByRole('button', { name: '置顶' }).click()
  await card(page, '旧的').getByRole('button', { name: '删除' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  // '旧的' is deleted, and '会议' stands first because it is pinned, although '无标题' is newer. After
  // the reload the same order has to come from the device alone.
  await expect.poll(() => titles(page)).toEqual(['会议', '无标题'])

  await page.reload()
  await expect.poll(() => titles(page)).toEqual(['会议', '无标题'])
  // 'Q2' finds '会议' through its content 'q2 目标', so content is searched too and case doesn't
  // count.
  await top(page).getByPlaceholder('搜索备忘录').fill('Q2')
  await expect.poll(() => titles(page)).toEqual(['会议'])
  await card(page, '会议').getByText('会议').click()
  await write(page, '季度会议', '改期')
  // Neither the new title nor the new content holds 'Q2', so the search, still in place, now finds
  // nothing.
  await expect(top(page)).toContainText('没有找到相关备忘录')

  await context.setOffline(false)
  // The array must match in length too, so this also proves that the deletion arrived and that no
  // memo was sent twice.
  await expect
    .poll(() => ask('memo/list'))
    .toMatchObject([
      { title: '无标题', content: '写信', color: '#DBEAFE' },
      { title: '季度会议', content: '改期', isPinned: true },
    ])
})

test('what was thrown away in a tunnel is in the trash when that tells anything, and shows at once when it is back', async ({
  page,
  server,
  context,
}) => {
  const { make } = await signIn(page, server.address)
  await installed(page)
  await make('memo', { title: '旧的' })
  await open(page, 'list')
  // The memo has to be on the device before the network goes, or there would be nothing to delete.
  await card(page, '旧的').getByText('旧的').waitFor()
  await context.setOffline(true)
  await card(page, '旧的').getByRole('button', { name: '删除' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(top(page)).toContainText('暂无备忘录')
  await type(page, '/pages/trash/trash')
  await expect(top(page)).toContainText('加载失败')

  // what the phone sends takes its time
  await page.route(/memo\/delete|together/, route => setTimeout(() => route.continue(), 1000))
  await context.setOffline(false)
  // Gives back the text it waited for, so that the race below can tell which one came first.
  const told = async (text: string) => {
    await top(page).getByText(text).waitFor()
    return text
  }
  // The deletion reaches the server a second late. A trash that asked before that would show
  // itself empty, '回收站是空的' would win the race, and the test would fail.
  expect(await Promise.race(['回收站是空的', '旧的'].map(told))).toBe('旧的')

  // From here the server's list never answers, so the restored memo can only show if the app puts
  // it there itself.
  await page.route('**/memo/list*', () => {})
  await button(page, '恢复').click()
  await seeToast(page, '已恢复')
  await open(page, 'list')
  await expect(card(page, '旧的')).toBeVisible()
})

test('a memo is changed and deleted on pages of its own', async ({ page, server }) => {
  const { ask } = await signIn(page, server.address)
  await open(page, 'edit')
  await button(page, '保存').click()
  await seeToast(page, '请输入标题')
  await top(page).getByPlaceholder('标题').fill('购物清单')
  await button(page, '保存').dblclick()
  await expect(page).toHaveURL(/index\/schedule$/)
  const [{ id }] = await ask('memo/list')

  await open(page, `detail?id=${id}`)
  await button(page, '编辑').click()
  await top(page).getByPlaceholder('写点什么...').fill('牛奶')
  await button(page, '颜色1').click()
  await button(page, '保存').click()
  await expect(top(page)).toContainText('牛奶')
  await expect(button(page, '编辑')).toBeVisible()
  expect(await ask('memo/list')).toMatchObject([{ title: '购物清单', content: '牛奶', color: 'red' }])

  await button(page, '删除').click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(page).toHaveURL(/index\/schedule$/)
  expect(await ask('memo/list')).toEqual([])

  // The id is still known but its memo is gone, so the page has to say so instead of offering an
  // empty form.
  await open(page, `edit?id=${id}`)
  await expect(top(page)).toContainText('加载失败')
})

test('what was typed is thrown away only after a question', async ({ page, server }) => {
  await signIn(page, server.address)
  await open(page, 'list')
  const question = page.getByText('内容还没有保存，要放弃吗？')
  const stay = () => page.getByRole('button', { name: '继续编辑' }).click()
  const leave = () => page.getByRole('button', { name: '放弃' }).click()

  await button(page, '新建备忘录').click()
  await expect(dialog(page)).toBeVisible()
  // Nothing has been typed yet, so going back closes the sheet without a question.
  await page.goBack()
  await expect(dialog(page)).toBeHidden()
  await button(page, '新建备忘录').click()
  await dialog(page).getByPlaceholder('标题').fill('灵感')
  await page.goBack()
  await expect(question).toBeVisible()
  await stay()
  await page.mouse.click(195, 40) // beside the sheet
  await expect(question).toBeVisible()
  await leave()
  await expect(dialog(page)).toBeHidden()
  await page.reload() // what was thrown away isn't offered
  await button(page, '新建备忘录').click()
  await write(page, '', '')

  await open(page, 'edit')
  const title = top(page).getByPlaceholder('标题')
  // These are functions, not started calls, so each way out is tried in its turn. Staying has to
  // keep both the page and the text, which is also what the next round starts from.
  for (const goBack of [() => page.goBack(), () => button(page, '返回').click(), () => button(page, '取消').click()]) {
    await title.fill('灵感')
    await goBack()
    await expect(question).toBeVisible()
    await stay()
    await expect(question).toBeHidden()
    await expect(title).toHaveValue('灵感')
  }
  await button(page, '返回').click()
  await leave()
  await expect(page).toHaveURL(/memo\/list$/)
  // One step back from the list reaches the schedule, so the abandoned edit page and its question
  // have left nothing in the history.
  await page.goBack()
  await expect(page).toHaveURL(/index\/schedule$/)
})

test('a long text stays where it is while one writes at its end', async ({ page, server }) => {
  const { ask, make } = await signIn(page, server.address)
  // Eighty lines make the page taller than the screen, without which there would be nothing to
  // scroll.
  await make('memo', { title: '清单', content: '牛奶\n'.repeat(80) })
  const [{ id }] = await ask('memo/list')
  await type(page, `/pages/memo/edit?id=${id}`)
  const text = top(page).locator('textarea')
  await expect(text).toHaveValue(/牛奶/)
  // The caret goes to the end first, as moving it may scroll the page. Only then is the view sent
  // to the bottom and its place noted.
  await text.press('ControlOrMeta+End')
  const view = top(page).locator('.page-scroll')
  await view.evaluate(view => view.scrollTo(0, view.scrollHeight))
  const place = await view.evaluate(view => view.scrollTop)
  // Text typed key by key gives the page a chance to jump at each input, where fill() would change
  // the value only once.
  await text.pressSequentially('鸡蛋')
  await expect(text).toHaveValue(/鸡蛋$/)
  expect(await view.evaluate(view => view.scrollTop)).toBe(place)
})
