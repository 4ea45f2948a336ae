// What becomes of what people write when nobody answers, and when their session has run out.
import type { Page, Route } from '@playwright/test'
import { button, card, dialog, expect, keys, seeToast, signIn, start, test, top, type } from './fixture'

const editor = '/pages/user/custom-theme-editor'
/**
 * The server receives the request and acts on it, but the page sees a failed connection.
 */
const lose = (route: Route) => route.fetch().then(() => route.abort())
const name = (page: Page) => top(page).getByPlaceholder('输入主题名称')

// Both cases look the same to the page. They differ only in whether the server has the theme, and
// both must end with exactly one.
for (const isTaken of [true, false])
  test(`a theme whose answer got lost is one, after a restart too: ${isTaken ? 'it arrived' : 'it never arrived'}`, async ({
    page,
    server,
  }) => {
    const { ask } = await signIn(page, server.address)
    await type(page, editor)
    await name(page).fill('海边')
    // Every call fails from here on. When the theme is to arrive, its creation alone is passed to
    // the server first, and its answer is still withheld.
    await page.route('**/api/**', async route => {
      if (isTaken && route.request().url().includes('/custom-theme/create')) await route.fetch()
      await route.abort()
    })
    await button(page, '创建主题').click()
    await seeToast(page, '没有收到答复')
    expect(await page.evaluate(() => (window as unknown as { told: string[] }).told.join())).not.toContain('失败')
    // nobody is asked to give up what may have been saved
    await page.goBack()
    // Going back must succeed at once, with no question about unsaved input holding the page.
    await expect(page).toHaveURL(/index\/schedule$/)
    // Handlers still at work are finished before the restart, which needs the server to answer
    // again.
    await page.unrouteAll({ behavior: 'wait' })

    await start(page)
    await expect(dialog(page, '提示')).toContainText(isTaken ? '其实已经完成' : '没有送达')
    // A theme that arrived needs only an acknowledgement. One that did not is sent again, which is
    // why the list has one entry in either case.
    await dialog(page, '提示')
      .getByRole('button', { name: isTaken ? '知道了' : '再发送' })
      .click()
    await expect.poll(() => ask('custom-theme/list')).toHaveLength(1)
    await type(page, editor)
    // The form opens empty and without a question, so the settled write has left no draft behind.
    await expect(name(page)).toHaveValue('')
    await expect(dialog(page)).toBeHidden()
  })

test('silence is no failure, and nobody hears that he has recharged when the payment was only asked for', async ({
  page,
  server,
}) => {
  await signIn(page, server.address)
  for (const [address, name] of [
    ['/pages/onboarding/wizard', '跳过'],
    ['/pages/pay/recharge', '确认充值'],
  ] as const) {
    await start(page, `/#${address}`)
    const sum = top(page).getByPlaceholder('请输入充值金额')
    // `isVisible` answers at once without waiting, so the button is awaited first as a sign that
    // the page is there. Only the recharge page has a sum to fill in.
    await button(page, name).waitFor()
    if (await sum.isVisible()) await sum.fill('12')
    // The block begins after the page has loaded. Reads never reach the server, while anything
    // that changes data does and loses its answer.
    await page.route('**/api/**', route => (route.request().method() === 'GET' ? route.abort() : lose(route)))
    await button(page, name).click()
    await seeToast(page, '没有收到答复')
    // The button has to come back to life, so that one can try again.
    await expect(button(page, name)).toBeEnabled()
    await expect(page.getByText('失败')).toBeHidden()
    await page.unrouteAll({ behavior: 'wait' })
    // No note of an unanswered write may remain for these two actions, unlike for the theme above.
    expect((await keys(page)).filter(key => key.includes(':write:'))).toEqual([])
  }
})

test('what was made online is no draft, though the app ends before its page has closed', async ({ page, server }) => {
  await signIn(page, server.address)
  await type(page, editor)
  await name(page).fill('海边')
  // The draft must exist before the theme is created, or its absence at the end would prove
  // nothing.
  await expect.poll(async () => (await keys(page)).filter(key => key.includes(':form:'))).toHaveLength(1)
  // A handler that does nothing leaves the request hanging, which keeps the page open after the
  // theme has been saved.
  await page.route('**/custom-theme/list', () => {}) // which the page waits for
  await button(page, '创建主题').click()
  await seeToast(page, '主题已创建')
  await start(page)
  await type(page, editor)
  await expect(name(page)).toHaveValue('')
  await expect.poll(async () => (await keys(page)).filter(key => /:(form|write):/.test(key))).toEqual([])
  await expect(dialog(page)).toBeHidden()
})

test('nobody is asked about a switch that he flipped as he closed the app', async ({ page, server }) => {
  await signIn(page, server.address)
  await type(page, '/pages/notification/settings')
  // The promise settles when the server has answered, yet the page never gets that answer because
  // the route is not fulfilled. The app is therefore closed with the change saved and its note
  // still open.
  const saved = new Promise(done => page.route('**/setting/update', route => done(route.fetch()), { times: 1 }))
  await top(page).getByRole('switch').last().click()
  await saved
  const notes = async () => (await keys(page)).filter(key => key.includes(':write:'))
  expect(await notes()).toHaveLength(1)
  await start(page)
  // The note has to disappear after the restart by itself: nothing is clicked here.
  await expect.poll(notes).toEqual([])
})

test('who writes when his session has run out is asked to sign in, and nobody else finds what he wrote', async ({
  page,
  server,
}) => {
  const { mobile } = await signIn(page, server.address)
  // A page opened straight from the browser gets a context of its own, so this second sign-in
  // leaves the first session alone.
  const other = await signIn(await page.context().browser()!.newPage(), server.address)
  // Signs in by password through the form, and first checks that the app has led there by itself.
  // The exact labels keep longer ones that contain the same word from matching.
  async function enter(number: string) {
    await expect(page).toHaveURL(/auth\/login$/)
    await button(page, '更多登录方式').click()
    await dialog(page).getByRole('button', { name: '密码登录' }).click()
    await top(page).getByLabel('手机号', { exact: true }).fill(number)
    await top(page).getByLabel('密码', { exact: true }).fill('1234')
    await top(page).getByRole('checkbox').check()
    await button(page, '登录').click()
  }
  const title = dialog(page, '新建备忘录').getByPlaceholder('标题')
  async function begin(text: string) {
    await button(page, '新建备忘录').click()
    await title.fill(text)
  }
  const save = () => dialog(page, '新建备忘录').getByRole('button', { name: '完成' }).click()

  await type(page, '/pages/memo/list')
  // The empty list is awaited so that the page has loaded before its session is taken away.
  await expect(top(page)).toContainText('暂无备忘录')
  await begin('没写完')
  await page.evaluate(() => localStorage.removeItem('token')) // a call in the background was told that it is over
  await save()
  await enter(other.mobile)
  await expect(page).toHaveURL(/index\/schedule$/)
  await type(page, '/pages/memo/list')
  await begin('别人的') // which no question precedes
  await save()
  await expect(title).toBeHidden()
  // Exactly one memo may be on the second account. If the unfinished one had been sent after the
  // change of user, it would show up here.
  await expect.poll(() => other.ask('memo/list')).toMatchObject([{ title: '别人的' }])

  await start(page, '/#/pages/index/profile')
  await button(page, '退出登录').click()
  await dialog(page)
    .getByRole('button', { name: /^(确定|退出登录)$/ })
    .click()
  // Back on the first account, the draft must be offered again, although somebody else has signed
  // in, written and left in between.
  await enter(mobile)
  await expect(page).toHaveURL(/index\/schedule$/)
  await type(page, '/pages/memo/list')
  await button(page, '新建备忘录').click()
  await dialog(page, '提示').getByRole('button', { name: '继续编辑' }).click()
  await expect(title).toHaveValue('没写完')
  await save()
  await expect(card(page, '没写完')).toBeVisible()
})
