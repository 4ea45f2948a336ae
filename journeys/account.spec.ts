// What was spent and earned, written down in a few taps, put right, and counted.
import { button, dialog, expect, installed, seeToast, signIn, start, test, top, type } from './fixture'

test('a purchase is booked in three taps, a wrong amount is put right, and every page tells the same month', async ({
  page,
  server,
  context,
}) => {
  const { ask } = await signIn(page, server.address)
  await installed(page)
  await type(page, '/pages/account/home')
  // Confirms with a double click on purpose: the exact lists and sums further down would show a
  // second entry if the second click booked one.
  const confirm = () => dialog(page).getByRole('button', { name: '确认' }).dblclick()

  await button(page, '记一笔').click()
  // The keyboard types into whatever has the focus, so the amount field must have it first.
  await expect(dialog(page).getByLabel('金额')).toBeFocused()
  // 0.004 is more than nothing but shows as 0.00 at two decimals. It has to be refused with the
  // dialog left open, as the next step fills the same field.
  await page.keyboard.type('0.004')
  await confirm()
  await seeToast(page, '请输入正确金额')
  await dialog(page).getByLabel('金额').fill('32.5')
  await confirm()
  await expect(button(page, /餐饮.*-¥32.50/)).toBeVisible()

  // The income is booked and the purchase changed without a network, so both must be kept on the
  // device until it returns.
  await context.setOffline(true)
  // Last month is on show when the income is booked, yet it belongs to the current month: the
  // purchase made before appears beside it again, and both count in one sum.
  await button(page, '上个月').click()
  await button(page, '记一笔').click()
  await dialog(page).getByRole('tab', { name: '收入' }).click()
  await page.getByLabel('金额').fill('100.1')
  await confirm()
  await expect(button(page, /工资.*待同步.*\+¥100.10/)).toBeVisible()
  await button(page, /餐饮/).click()
  await top(page).getByLabel('金额').fill('23.5')
  await button(page, '保存').dblclick()
  await expect(page).toHaveURL(/account\/home$/)
  const figures = top(page).locator('dd')
  // Income, spending and what is left: 100.10 - 23.50 = 76.60. The old amount of 32.50 must no
  // longer count.
  await expect(figures).toHaveText(['¥100.10', '¥23.50', '¥76.60'])
  // Still offline, so the page and its figures can come from the device only.
  await page.reload()
  await expect(figures).toHaveText(['¥100.10', '¥23.50', '¥76.60'])

  await context.setOffline(false)
  // Polled because the changes reach the server some time after the network is back. The list must
  // match in length too: two entries, with type 2 for income and 1 for spending.
  await expect
    .poll(() => ask('account/list'))
    .toMatchObject([
      { amount: 100.1, type: 2 },
      { amount: 23.5, type: 1 },
    ])
  await type(page, '/pages/account/statistics')
  await expect(top(page)).toContainText('收支趋势')
  await expect(figures).toHaveText(['¥100.10', '¥23.50', '¥76.60'])
  // Zeros here show that the figures follow the month chosen and are not a total of everything.
  await button(page, '上个月').click()
  await expect(figures).toHaveText(['¥0.00', '¥0.00', '¥0.00'])
  await type(page, '/pages/index/apps')
  await expect(button(page, /本月收入/)).toContainText('¥100.1')

  await type(page, '/pages/account/home')
  await button(page, /工资.*\+¥100.10/).click()
  await button(page, '删除').click()
  await page.getByRole('button', { name: '确定' }).click()
  // Without the income, 0.00 - 23.50 leaves a negative rest, with the minus sign after the
  // currency sign.
  await expect(figures).toHaveText(['¥0.00', '¥23.50', '¥-23.50'])
  expect(await ask('trash')).toMatchObject([{ dataType: 7, dataTitle: '工资 ¥100.10' }])
})

test('a book begun in a tunnel, with a category and a wallet of one’s own, is the same on the next device', async ({
  page,
  server,
  context,
  browser,
}) => {
  const { ask } = await signIn(page, server.address)
  await installed(page)
  // Taken before anything is booked, so the second device starts with the sign-in alone and has to
  // get the records from the server.
  const session = await context.storageState()
  const save = async () => {
    await dialog(page).getByRole('button', { name: '保存' }).dblclick()
    await expect(dialog(page)).toHaveCount(0)
  }
  const rowButton = (row: string, name: string) =>
    top(page).locator('.item', { hasText: row }).getByRole('button', { name })

  await context.setOffline(true)
  await type(page, '/pages/account/categories')
  await button(page, '+ 添加分类').click()
  await dialog(page).getByRole('textbox', { name: '分类名称' }).fill('宠物')
  await save()
  await type(page, '/pages/account/wallets')
  await button(page, '+ 添加钱包').click()
  await dialog(page).getByRole('textbox', { name: '名称' }).fill('公交卡')
  await save()

  await type(page, '/pages/account/add')
  // An amount without a category is refused, and the page keeps the amount: it is not typed again
  // before the save that succeeds.
  await top(page).getByLabel('金额').fill('900.1')
  await button(page, '保存').click()
  await seeToast(page, '请选择分类')
  await button(page, '宠物').click()
  await button(page, '选择钱包（可选）').click()
  await dialog(page).getByRole('button', { name: '公交卡' }).click()
  await button(page, '保存').click()
  await expect(page).toHaveURL(/account\/home$/)

  // The category is renamed after the entry was booked. Later pages show the entry under the new
  // name, so it must follow its category and not a copy of the old name.
  await type(page, '/pages/account/categories')
  await rowButton('宠物', '编辑').click()
  await dialog(page).getByRole('textbox', { name: '分类名称' }).fill('小猫')
  await save()
  await type(page, '/pages/account/budget')
  await button(page, /设置预算/).click()
  await dialog(page).getByLabel('金额').fill('1000')
  await button(page, '小猫').click()
  await save()
  // The 900.10 was spent before the budget was set, and counts towards it all the same.
  await expect(top(page)).toContainText('¥900.10 / ¥1000.00')
  await type(page, '/pages/account/wallets')
  await expect(top(page)).toContainText('公交卡 ¥-900.10')
  // Deleting a wallet keeps its entries. The statistics below still hold the full 900.10 after a
  // restart, offline as before.
  await rowButton('公交卡', '删除').click()
  await expect(dialog(page)).toContainText('它的 1 笔账目会保留')
  await page.getByRole('button', { name: '确定' }).click()
  await expect(rowButton('公交卡', '删除')).toHaveCount(0)

  await start(page, '/#/pages/account/statistics')
  await expect(top(page)).toContainText('小猫100%¥900.10')
  await context.setOffline(false)
  // The wallet was both made and deleted offline, yet it has to arrive in the server's trash, or
  // there would be nothing to restore.
  await expect.poll(() => ask('trash')).toMatchObject([{ dataTitle: '公交卡' }])
  await type(page, '/pages/trash/trash')
  await button(page, '恢复').click()
  await seeToast(page, '已恢复')

  const tablet = await (await browser.newContext({ baseURL: server.address, storageState: session })).newPage()
  await tablet.goto('/#/pages/account/wallets')
  // A list given to toHaveText fixes number and order: the restored wallet comes first, with its
  // balance back at -900.10, then the four others.
  await expect(top(tablet).locator('.main')).toHaveText([/公交卡 ¥-900.10/, /现金 ¥0.00/, /银行卡/, /支付宝/, /微信/])
  await type(tablet, '/pages/account/home')
  await expect(top(tablet).locator('.item')).toHaveText([/小猫 公交卡-¥900.10/])
  await type(tablet, '/pages/account/budget')
  await expect(top(tablet)).toContainText('¥900.10 / ¥1000.00')
})
