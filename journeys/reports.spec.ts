// What a week came to, for oneself and for whoever gets the link.
import { button, dialog, expect, seeToast, signIn, test, top, type } from './fixture'

test('a report is shared by a link, until it is deleted', async ({ page, server, browser }) => {
  const { make } = await signIn(page, server.address)
  await make('account', { type: 1, amount: 12.5, accountDate: new Date().toLocaleDateString('sv') })
  await type(page, '/pages/tallora/reports/index')
  await button(page, /生成周报/).click()
  await dialog(page, '生成周报').getByRole('button', { name: '生成' }).dblclick()
  await expect(button(page, /^分享：.* 周报/)).toHaveCount(1)
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await button(page, /^分享：/).click()
  await page.getByRole('button', { name: '复制链接' }).click()
  await seeToast(page, '分享链接已复制')

  const guest = await (await browser.newContext()).newPage()
  await guest.goto(await page.evaluate(() => navigator.clipboard.readText()))
  await expect(dialog(guest, '')).toContainText('¥12.50')
  await button(page, /^删除：/).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(top(page)).toContainText('暂无报告')
  await guest.reload()
  await expect(top(guest)).toContainText('报告可能已被删除')
})
