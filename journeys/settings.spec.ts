// What someone made his own, and what he lost and got back.
import type { Page } from '@playwright/test'
import { themes } from '../core/theme'
import { button, dialog, expect, installed, keys, seeToast, signIn, start, test, top, type } from './fixture'

/**
 * The name is matched whole, because one choice can be part of another: without `exact`, '大' would
 * also match '特大', and a click on two matches fails.
 */
const answer = (page: Page, name: string) => dialog(page).getByRole('button', { name, exact: true }).click()
/**
 * Matches only the start of the name, since a row's text goes on with its present state, as '备份数据'
 * does with '上次备份：…'. The name goes into the pattern unescaped, so it must hold no signs that mean
 * something in a regular expression.
 */
const row = (page: Page, name: string) => top(page).getByRole('button', { name: new RegExp(`^${name}`) })

test('ten deleted records come back from the backup, once, and a backup is never replaced by a worse one', async ({
  page,
  server,
  context,
}) => {
  const { ask } = await signIn(page, server.address)
  // The token is stored as JSON, quotes included, and has to be parsed before it fits into a
  // header. Without a token the empty string makes `JSON.parse` throw, so the test stops here.
  const token = await page.evaluate(() => JSON.parse(localStorage.getItem('token') ?? ''))
  // Talks to the server past the app, so the app's own screens take no part in these changes. A
  // refusal does not throw here; it would show only in the lists compared later.
  const send = (method: string, path: string, data?: object) =>
    page.request.fetch(`${server.address}/api/tallora/${path}`, {
      method,
      headers: { authorization: `Bearer ${token}` },
      ...(data && { data }),
    })
  // Ten is the most that this naming bears: the digits 0 to 9 sort as text in the order they were
  // made, while '备忘10' would come before '备忘2' and upset the comparison with the sorted list.
  const titles = Array.from({ length: 10 }, (_, i) => `备忘${i}`)
  for (const title of titles) await send('POST', 'memo/create', { title })
  await send('POST', 'automation-rule/create', { name: '归档', trigger: 'task_completed', actions: '[]' })
  await send('POST', 'custom-theme/create', { name: '秋天', colors: JSON.stringify(themes.warm.colors) })

  await type(page, '/pages/user/setting')
  await row(page, '备份数据').dblclick()
  await seeToast(page, '备份已完成')
  await expect(row(page, '备份数据')).toContainText('上次备份：20')
  const made = await row(page, '备份数据').innerText()

  for (const { id } of await ask('memo/list')) await send('DELETE', `memo/delete?id=${id}`)
  // Of ten entries in the trash, `slice(5)` removes the last five for good and leaves the first
  // five there, so the restore meets both kinds of loss.
  for (const { id } of (await ask('trash')).slice(5)) await send('DELETE', `trash/${id}`)
  const own = ['automation-rule', 'custom-theme']
  for (const kind of own)
    for (const { id } of await ask(`${kind}/list`)) await send('DELETE', `${kind}/delete?id=${id}`)
  await start(page, '/#/pages/user/setting')
  // The second round must add nothing: the lists below are compared whole, so a memo restored
  // twice would make eleven titles. The toast has to vanish between rounds, or the second wait
  // would be content with the first one's message.
  for (let i = 0; i < 2; i++) {
    await row(page, '恢复数据').click()
    await answer(page, '恢复最近备份')
    await seeToast(page, '恢复完成')
    await expect(page.getByText('恢复完成')).toBeHidden()
  }
  const found: { title: string }[] = await ask('memo/list')
  expect(found.map(({ title }) => title).sort()).toEqual(titles)
  expect((await Promise.all(own.map(kind => ask(`${kind}/list`)))).flat().map(({ name }) => name)).toEqual([
    '归档',
    '秋天',
  ])

  // A backup that fails for want of a network must leave the row's text exactly as it was after
  // the good one, time included.
  await context.setOffline(true)
  await row(page, '备份数据').click()
  await seeToast(page, '连接不上服务器')
  expect(await row(page, '备份数据').innerText()).toBe(made)
})

test('who signs out leaves nothing on the device, and takes his backup along as a file', async ({ page, server }) => {
  const { make, userId } = await signIn(page, server.address)
  await make('memo', { title: '地址簿' })
  await type(page, '/pages/user/setting')
  await row(page, '备份数据').click()
  await seeToast(page, '备份已完成')
  // Runs inside the page, so that the picture passes through this browser's own cache. The last
  // fetch reads the body to its end before the address is handed back.
  const picture = await page.evaluate(async () => {
    const form = new FormData()
    form.append('file', await (await fetch('/icons/app-180.png')).blob(), 'a.png')
    const headers = { authorization: `Bearer ${JSON.parse(localStorage.getItem('token') ?? '')}` }
    const reply = await fetch('/api/infra/file/upload', { method: 'POST', headers, body: form })
    const { data } = await reply.json()
    await (await fetch(data)).blob()
    return data as string
  })
  // Asks the cache alone, never the network; browsers allow 'only-if-cached' only together with
  // 'same-origin'. A fetch that fails counts as not cached.
  const isCached = () =>
    page.evaluate(
      address =>
        fetch(address, { cache: 'only-if-cached', mode: 'same-origin' }).then(
          () => true,
          () => false,
        ),
      picture,
    )
  // Without this check, the `false` expected after signing out would prove nothing.
  expect(await isCached()).toBe(true)

  await button(page, '退出登录').click()
  await expect(dialog(page)).toContainText('只保存在这台设备上的备份会永久删除')
  // The wait begins before the click that causes the download; begun afterwards, it could miss the
  // event.
  const saving = page.waitForEvent('download')
  await answer(page, '先保存备份文件')
  const file = await (await saving).path()
  await answer(page, '退出登录')
  await expect(page).toHaveURL(/auth\/login$/)
  await expect.poll(() => keys(page)).toEqual(['tallora_device_id', 'user-id'])
  await expect.poll(isCached).toBe(false)

  const { ask, userId: other } = await signIn(page, server.address)
  expect(other).not.toBe(userId)
  await type(page, '/pages/user/setting')
  // The wrong file comes first: it has to be refused without spoiling the import of the right one,
  // which then brings the first user's memo to a different account.
  for (const [chosen, told] of [
    ['package.json', '这不是备份文件'],
    [file, '恢复完成'],
  ] as const) {
    await row(page, '恢复数据').click()
    const choosing = page.waitForEvent('filechooser')
    await answer(page, '导入备份文件(H5)')
    await (await choosing).setFiles(chosen)
    await seeToast(page, told)
  }
  expect(await ask('memo/list')).toMatchObject([{ title: '地址簿' }])
})

test('who signs out in a tunnel hears that only this phone will send what he wrote there', async ({
  page,
  server,
  context,
}) => {
  await signIn(page, server.address)
  await installed(page)
  await type(page, '/pages/memo/list')
  await button(page, '新建备忘录').click()
  // The network goes only after the dialog is open, so what is written in it can be kept on the
  // device alone. That one memo is the '1 项' of the warning below.
  await context.setOffline(true)
  await dialog(page).getByPlaceholder('标题').fill('写信')
  await dialog(page).getByRole('button', { name: '完成' }).click()
  await expect(top(page)).toContainText('待同步')
  await type(page, '/pages/user/setting')
  await button(page, '退出登录').click()
  await expect(dialog(page)).toContainText('有 1 项改动还没有同步，下次在这台设备上登录后才会上传')
})

test('theme, type size and pictures are those chosen, after a restart and on another phone too', async ({
  page,
  browser,
  server,
}) => {
  const { mobile } = await signIn(page, server.address)
  // A custom property comes back as it was written, hence the comparison with '#111827' and not
  // with an `rgb()` value.
  const ground = () => page.evaluate(() => getComputedStyle(document.documentElement).getPropertyValue('--color-card'))
  const textSize = (phone = page) => phone.evaluate(() => getComputedStyle(document.documentElement).fontSize)

  await type(page, '/pages/user/setting')
  await row(page, '字体大小').click()
  await expect(dialog(page)).toBeVisible()
  await page.goBack() // chooses nothing, and leaves the page where it is
  await expect(dialog(page)).toHaveCount(0)
  await row(page, '字体大小').click()
  await answer(page, '特大')
  await row(page, '主题颜色').click()
  await answer(page, '🎨 自定义主题')
  await top(page).getByPlaceholder('输入主题名称').fill('秋天')
  // Both parts get the same colour, 颜色8, which is the '#111827' expected after the restart.
  for (const part of ['卡片背景', '主文字'])
    await top(page).getByRole('group', { name: part, exact: true }).getByRole('button', { name: '颜色8' }).click()
  // Had the double click made two themes, the choice of '🎨 秋天' below would match two buttons and
  // fail.
  await button(page, '创建主题').dblclick()
  await expect(page).toHaveURL(/user\/setting$/)
  await row(page, '主题颜色').click()
  await answer(page, '🎨 秋天')
  await seeToast(page, '主题已应用')

  await type(page, '/pages/user/icon-customization')
  await button(page, '日程图标').click()
  await button(page, '目标').click()

  await start(page, '/#/pages/index/profile')
  await expect(top(page)).toContainText('秋天')
  expect([await ground(), await textSize()]).toEqual(['#111827', '20px'])
  // This page has a browser context of its own and shares no storage with the first, so the type
  // size can reach it only by way of the account.
  const other = await browser.newPage()
  await signIn(other, server.address, mobile)
  await expect.poll(() => textSize(other)).toBe('20px')
  await other.close()
  await type(page, '/pages/index/apps')
  await expect(
    button(page, /课程表/)
      .locator('img')
      .first(),
  ).toHaveAttribute('src', /feature-goal/)

  await type(page, '/pages/user/customization')
  // The deleted theme is the one in use, so the card colour must fall back to white at once.
  await button(page, '删除秋天').click()
  await answer(page, '确定')
  await expect(top(page)).toContainText('暂无自定义主题')
  expect(await ground()).toBe('#ffffff')

  await page.addStyleTag({ content: ':root { font-size: 24px }' }) // as large as an iPhone was told to write
  await type(page, '/pages/user/setting')
  await row(page, '字体大小').click()
  await answer(page, '大')
  // The choice scales the size the phone already had: 24px times 1.125 makes 27px. A fixed pixel
  // size for '大' would fail here.
  await expect.poll(textSize).toBe('27px')
})
