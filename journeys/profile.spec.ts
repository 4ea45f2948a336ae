// A profile made one's own, and locked.
import type { Page } from '@playwright/test'
import { button, dialog, expect, installed, keep, seeToast, signIn, test, top } from './fixture'

/**
 * A row's accessible name starts with its title and goes on with its current value, as when '主题设置'
 * is followed by '夜幕蓝'. Matching only the beginning finds the row before and after the value
 * changes. The title goes into the pattern unescaped, so it must hold no characters that mean
 * something in a regular expression.
 */
const row = (page: Page, title: string) => top(page).getByRole('button', { name: new RegExp(`^${title}`) })
const avatar = (page: Page) => button(page, '更换头像').locator('img')
async function close(page: Page, name: string) {
  await dialog(page, name).getByRole('button', { name: '关闭' }).click()
  // Waiting until the dialog is gone keeps the caller's next tap from landing on it while it
  // closes.
  await expect(dialog(page, name)).toBeHidden()
}
async function unlock(page: Page, passcode: string) {
  // The address is checked first, so that the passcode is typed only once the lock has really come
  // up.
  await expect(page).toHaveURL(/privacy-unlock/)
  await top(page).getByLabel('隐私密码').fill(passcode)
  await button(page, '解锁进入').click()
}
async function setPasscode(page: Page, passcode: string) {
  await row(page, '隐私密码').click()
  await dialog(page, '隐私密码').getByRole('textbox', { name: '设置隐私密码' }).fill(passcode)
  await dialog(page, '隐私密码').getByRole('textbox', { name: '确认隐私密码' }).fill(passcode)
  await dialog(page, '隐私密码').getByRole('button', { name: '立即开启' }).click()
}

test('what a user makes of his profile is there after a restart, and when he signs in again', async ({
  page,
  server,
}) => {
  const { ask, mobile } = await signIn(page, server.address)
  await button(page, '我的').click()

  // The wait starts before the tap, because the chooser opens during the tap and an event that has
  // passed can't be caught later.
  const choosing = page.waitForEvent('filechooser')
  await button(page, '更换头像').click()
  // The path is relative to the folder the tests are run from.
  await (await choosing).setFiles('app/public/icons/app-192.png')
  // An address under the file API shows that the picture has been uploaded and isn't a preview
  // held in the page.
  await expect(avatar(page)).toHaveAttribute('src', /^\/api\/infra\/file\//)

  await button(page, '编辑资料').click()
  await dialog(page, '编辑个人资料').getByRole('textbox', { name: '昵称' }).fill(' 阿澄 ')
  await dialog(page, '编辑个人资料').getByRole('textbox', { name: '个性签名' }).fill('慢慢来')
  // Two clicks at once: the form has to bear a second one while the first is still being handled.
  await dialog(page, '编辑个人资料').getByRole('button', { name: '保存' }).dblclick()
  await seeToast(page, '资料已保存')

  await button(page, '常用设置').click()
  await dialog(page, '常用设置').getByRole('button', { name: '周日' }).click()
  // The server must hold the choice before the test goes on, because a tap on the page says
  // nothing yet about what was stored.
  await expect.poll(() => ask('setting/get')).toMatchObject({ weekStart: 'sun' })
  await close(page, '常用设置')

  await row(page, '主题设置').click()
  await dialog(page, '主题选择').getByRole('button', { name: '夜幕蓝' }).click()
  await expect(row(page, '主题设置')).toContainText('夜幕蓝')
  await setPasscode(page, '2468')
  await expect(row(page, '隐私密码')).toContainText('30秒后锁定')
  // Only the named fields are compared. weekStart is asked for again to show that saving the theme
  // and the passcode did not overwrite the earlier choice.
  await expect.poll(() => ask('setting/get')).toMatchObject({ theme: 'dark', weekStart: 'sun', privacyMode: true })

  // Leaves the dialog '常用设置' open, and the sign-out further down relies on that. The signature is
  // a parameter because it alone differs between the two calls: '慢慢来' after the restart, '用心生活'
  // after signing in again.
  const expectAll = async (bio: string) => {
    await expect(top(page).getByRole('heading', { name: '阿澄' })).toBeVisible()
    await expect(top(page).getByText(bio)).toBeVisible()
    await expect(avatar(page)).toHaveAttribute('src', /^\/api\/infra\/file\//)
    await expect(row(page, '主题设置')).toContainText('夜幕蓝')
    await button(page, '常用设置').click()
    const sunday = dialog(page, '常用设置').getByRole('button', { name: '周日' })
    await expect(sunday).toHaveAttribute('aria-pressed', 'true')
  }
  await page.reload()
  await unlock(page, '2468')
  await expectAll('慢慢来')

  await dialog(page, '常用设置').getByRole('button', { name: '退出登录' }).click()
  // The signature lives on the device only, so signing out loses it. That is why the last check
  // expects another one, while name, picture, theme and first weekday come back.
  await expect(dialog(page, '退出登录')).toContainText('只保存在这台设备上的个性签名会永久删除')
  await page.getByRole('button', { name: '确定' }).click()
  await expect(page).toHaveURL(/auth\/login$/)
  await button(page, '更多登录方式').click()
  await dialog(page).getByRole('button', { name: '密码登录' }).click()
  // Without exact, a label that merely contains the words would match too.
  await top(page).getByLabel('手机号', { exact: true }).fill(mobile)
  await top(page).getByLabel('密码', { exact: true }).fill('1234')
  await top(page).getByRole('checkbox').check()
  await button(page, '登录').click()
  await button(page, '我的').click()
  await expectAll('用心生活')
})

test('without a network nothing pretends to be saved, and what waits for one survives a clean-up', async ({
  page,
  server,
  context,
}) => {
  const { ask } = await signIn(page, server.address)
  await button(page, '我的').click()
  await expect(row(page, '隐私密码')).toContainText('未开启')
  // This has to come before the network goes: the page is reloaded offline further down and must
  // then be served from the device.
  await installed(page)
  await context.setOffline(true)

  await button(page, '常用设置').click()
  const sunday = dialog(page, '常用设置').getByRole('button', { name: '周日' })
  await sunday.click()
  await seeToast(page, '网络请求出错')
  // The button springs back after the failed request, so the page shows what is stored and not
  // what was tapped.
  await expect(sunday).toHaveAttribute('aria-pressed', 'false')
  await close(page, '常用设置')
  await setPasscode(page, '1357')
  await seeToast(page, '网络请求出错')
  // After the failure the dialog is still open and has to be closed by hand. The row behind it
  // must still say '未开启'.
  await close(page, '隐私密码')
  await expect(row(page, '隐私密码')).toContainText('未开启')

  await button(page, '日程').click()
  await button(page, '新建日程').click()
  await dialog(page, '日程').getByLabel('标题').fill('隧道里想到的')
  await dialog(page, '日程').getByRole('button', { name: '保存' }).click()
  // Unlike a setting, a new task is accepted without a network. It waits on the device, and the
  // clean-up below must not take it along.
  await seeToast(page, '创建成功')
  await button(page, '我的').click()
  await keep(page, { 'tallora-memo-cache': 'x' })
  await row(page, '清除缓存').click()
  await page.getByRole('button', { name: '立即清理' }).click()
  await seeToast(page, '缓存已全部清除')
  await page.reload()
  await expect(top(page).getByRole('heading', { name: '澄序记用户' })).toBeVisible()
  await context.setOffline(false)
  // The task arrives although the cache was cleared and the page reloaded in between. The array
  // must match in length too, so it may arrive only once.
  await expect.poll(() => ask('task/list')).toMatchObject([{ title: '隧道里想到的' }])

  await row(page, '反馈建议').click()
  const feedback = dialog(page, '反馈建议')
  // A first try with nothing filled in. The form has to stay open, since the next steps fill it.
  await feedback.getByRole('button', { name: '提交反馈' }).click()
  await feedback.getByRole('button', { name: '界面体验' }).click()
  await feedback.getByPlaceholder('请描述您的问题或建议...').fill('深色很好看')
  await feedback.getByRole('button', { name: '提交反馈' }).dblclick()
  await expect(feedback).toContainText('提交成功！')
  // One entry after a double click: a second ticket would make the array too long. No polling is
  // needed, as the success message has already been seen.
  expect(await ask('community/help/tickets')).toMatchObject([{ type: '界面体验', content: '深色很好看' }])
  await expect(feedback).toBeHidden()
})

test('after a long text the first tap on "保存" counts', async ({ page, server }) => {
  await signIn(page, server.address)
  await button(page, '我的').click()
  await button(page, '编辑资料').click()
  const form = dialog(page, '编辑个人资料')
  // Sixty lines of four characters, line break included, make 240 characters, which is far more
  // than one line of the field.
  await form.getByRole('textbox', { name: '个性签名' }).fill('慢慢来\n'.repeat(60))
  // One click straight from the filled field, with no second try. If it were lost, the toast would
  // not come and the test would fail.
  await form.getByRole('button', { name: '保存' }).click()
  await seeToast(page, '资料已保存')
})
