// Birthdays and other days that return.
import type { Page } from '@playwright/test'
import { button, dialog, expect, installed, seeToast, signIn, test, top, type } from './fixture'

const sheet = (page: Page, name = '编辑纪念日') => dialog(page, name)
const press = (page: Page, name: string) => sheet(page).getByText(name).click()
/**
 * The title is matched anywhere in the button's name, which also holds the date and other details.
 */
const row = (page: Page, title: string) => button(page, new RegExp(title))

async function add(page: Page, title: string, day?: string[]) {
  await button(page, '添加纪念日').click()
  await sheet(page, '添加纪念日').getByPlaceholder('纪念日名称').fill(title)
  if (day) {
    await sheet(page, '添加纪念日').getByRole('group', { name: '日期' }).getByRole('button').click()
    // The event is dispatched directly because a real click would need the option to be in view
    // and uncovered, which entries far along a wheel needn't be.
    for (const part of day) await dialog(page, '日期').getByText(part, { exact: true }).dispatchEvent('click')
    await dialog(page, '日期').getByRole('button', { name: '确定' }).click()
  }
  // A double tap must not add the day twice; the lists compared later have a fixed length and
  // would show a second one.
  await sheet(page, '添加纪念日').getByRole('button', { name: '添加纪念日' }).dblclick()
  await expect(sheet(page, '添加纪念日')).toBeHidden()
}

test('birthdays are entered, coloured, changed and deleted, some of it in a tunnel', async ({
  page,
  server,
  context,
}) => {
  const { ask } = await signIn(page, server.address)
  await installed(page)
  await type(page, '/pages/countdown/list')
  await expect(top(page)).toContainText('还没有纪念日')
  await add(page, '妈妈')
  // The 29th exists in February only because 2024 is a leap year, so the wheels must follow the
  // year chosen before.
  await add(page, '小宝', ['2024年', '2月', '29日'])
  await expect(row(page, '妈妈')).toContainText('今天')
  await expect(row(page, '小宝')).toContainText('2月29日')
  // `toMatchObject` compares the array's length as well: exactly two entries, while fields that
  // aren't named are ignored.
  expect(await ask('countdown/list')).toMatchObject([{ title: '小宝', targetDate: '2024-02-29' }, { title: '妈妈' }])

  // a colour that was chosen on the edit page outlives a new title, and gives way to another kind's
  await row(page, '小宝').click()
  await press(page, '纪念日详情')
  await button(page, '编辑').click()
  await button(page, '颜色4').click()
  await button(page, '保存').click()
  await expect(page).toHaveURL(/countdown\/list$/)
  await row(page, '小宝').click()
  // A lone space must count as no name, and the sheet stays open for the proper one.
  await sheet(page).getByPlaceholder('纪念日名称').fill(' ')
  await press(page, '保存修改')
  await seeToast(page, '请输入名称')
  await sheet(page).getByPlaceholder('纪念日名称').fill('大宝')
  await press(page, '保存修改')
  await expect(row(page, '大宝')).toBeVisible()
  // Polled because the list on screen may change before the server has the new title. The colour
  // from the edit page must still be there, although this sheet changed just the title.
  await expect.poll(() => ask('countdown/list')).toMatchObject([{ title: '大宝', backgroundColor: '#43e97b' }, {}])

  await context.setOffline(true)
  await row(page, '大宝').click()
  await press(page, '恋爱纪念日')
  await press(page, '保存修改')
  await expect(row(page, '大宝')).toContainText('待同步')
  await add(page, '爸爸')
  await button(page, '删除').first().click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(button(page, '删除')).toHaveCount(2)
  // Reloading offline works only from what the browser keeps, so the app and the unsent changes
  // both have to survive in it.
  await page.reload()
  await expect(row(page, '大宝')).toContainText('🌸')
  await context.setOffline(false)
  // A list of one: the changed entry must not appear twice after syncing, and its colour has given
  // way to that of the new kind.
  const left = [{ title: '大宝', type: 4, backgroundColor: '#ec4899' }]
  await expect
    .poll(async () => (await ask('countdown/list')).filter(({ title }: { title: string }) => title === '大宝'))
    .toMatchObject(left)
  // Two entries plus the one added offline, less the one deleted offline, leave two on the server.
  await expect.poll(async () => (await ask('countdown/list')).length).toBe(2)
})
