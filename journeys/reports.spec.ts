// What a week came to, for oneself and for whoever gets the link.
import { button, dialog, expect, seeToast, signIn, test, top, type } from './fixture'

test('a report has all that was booked, and is shared by a link until it is deleted', async ({
  page,
  server,
  browser,
}) => {
  await signIn(page, server.address)
  const bookings = '**/account/create*'
  // The booking can't reach the server, so it stays on the device as a change that is not yet
  // sent.
  await page.route(bookings, route => route.abort())
  await type(page, '/pages/account/home')
  await button(page, '记一笔').click()
  await dialog(page).getByLabel('金额').fill('12.5')
  await dialog(page).getByRole('button', { name: '确认' }).click()
  await expect(button(page, /餐饮.*-¥12.50/)).toBeVisible()
  await type(page, '/pages/tallora/reports/index')
  await button(page, /生成周报/).click()
  const generate = dialog(page, '生成周报').getByRole('button', { name: '生成' })
  await generate.click()
  // A report made now would lack the 12.50, so the app refuses it while a change is waiting.
  await seeToast(page, '还有改动没有同步')
  await page.unroute(bookings)
  // The held booking goes out in its own time, so the tap is repeated until it is accepted. Each
  // round clicks only if the button is still there and then gives it three seconds to disappear.
  await expect(async () => {
    if (await generate.isVisible()) await generate.dblclick({ timeout: 1000 })
    await expect(generate).toBeHidden({ timeout: 3000 })
  }).toPass()
  // Exactly one report, despite the double clicks.
  await expect(button(page, /^分享：.* 周报/)).toHaveCount(1)
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await button(page, /^分享：/).click()
  await page.getByRole('button', { name: '复制链接' }).click()
  await seeToast(page, '分享链接已复制')

  // A context of its own shares no sign-in with the user, so the link alone has to be enough.
  const guest = await (await browser.newContext()).newPage()
  await guest.goto(await page.evaluate(() => navigator.clipboard.readText()))
  await expect(dialog(guest, '')).toContainText('¥12.50')
  await button(page, /^删除：/).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(top(page)).toContainText('暂无报告')
  await guest.reload()
  await expect(top(guest)).toContainText('报告可能已被删除')
})
