// From a stranger to a user who is still there after a reload, by each way that a browser offers.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page, Route } from '@playwright/test'
import {
  button,
  card,
  dialog,
  expect,
  hide,
  installed,
  keep,
  keys,
  seeToast,
  signIn as signInAs,
  start,
  test,
  top,
  type,
} from './fixture'

/**
 * `way` may be just a part of the button's name.
 */
async function choose(page: Page, way: string) {
  await button(page, '更多登录方式').click()
  await dialog(page).getByRole('button', { name: way }).click()
}
async function fill(page: Page, fields: Record<string, string>) {
  // The label must match whole, as '验证码' is also part of '第二个验证码'. Fields that are not named keep
  // what they hold, which lets a test correct the password alone.
  for (const [label, text] of Object.entries(fields)) await top(page).getByLabel(label, { exact: true }).fill(text)
}
/** Asks for a code, and reads it where the server's messages end up. */
async function codeFor(page: Page, mobile: string, dataDir: string) {
  await fill(page, { 手机号: mobile })
  await button(page, '获取验证码').click()
  // The countdown, two digits and an 's', shows that the request has gone through. The file is
  // read only once below, with no second try, so it must not be read sooner.
  await expect(top(page).getByRole('button', { name: /^\d\ds$/ })).toBeDisabled()
  // Takes the text between the first and the second mention of the number, and from it the first
  // six digits. A later message to the same number would be passed over, so a test should ask for
  // one code per number. Without a message the result is an empty string.
  const message = readFileSync(join(dataDir, 'outbox.txt'), 'utf8').split(mobile)[1] ?? ''
  return message.match(/\d{6}/)?.[0] ?? ''
}
/** Someone new, or one more time someone who is known. */
async function signIn(window: Page, mobile: string, then = /index\/schedule$/) {
  // The answer is not looked at: for a known number the registration may be refused, and the
  // sign-in below still works as long as his password is '1234'.
  await window.request.post('/api/member/auth/register', { data: { mobile, password: '1234' } })
  // Where the app has already led to the sign-in page, it is used as it stands. Tests that pass
  // `then` rely on this: what the app means to open afterwards, or an unfinished form beneath, has
  // to outlive the sign-in.
  if (!/auth\/login$/.test(window.url())) await window.goto('/#/pages/auth/login')
  await choose(window, '密码登录')
  await fill(window, { 手机号: mobile, 密码: '1234' })
  await top(window).getByRole('checkbox').check()
  await button(window, '登录').click()
  await expect(window).toHaveURL(then)
}
async function signOut(page: Page) {
  await button(page, '我的').click()
  await button(page, '退出登录').click()
  // The confirming button bears one name or the other, depending on what the dialog has to warn
  // of; with a backup on the device it is '退出登录'.
  await dialog(page)
    .getByRole('button', { name: /^(确定|退出登录)$/ })
    .click()
  await expect(page).toHaveURL(/auth\/login$/)
}

test('a user registers, stays signed in after a reload, signs out and in again', async ({ page }) => {
  const sent: string[] = []
  // Collects the address of each request to the sign-in service, so that the test can count them
  // after the registration.
  page.on('request', request => request.url().includes('/api/member/auth/') && sent.push(request.url()))

  await page.goto('/')
  await choose(page, '注册账号')
  await fill(page, { 手机号: '13900139001', 密码: 'quiet-water-at-night' })
  // Enter without the box checked must send nothing; a request sent here would show up in `sent`
  // below.
  await top(page).getByLabel('密码').press('Enter')
  await seeToast(page, '请先阅读并同意用户协议和隐私政策')

  await button(page, '《隐私政策》').click()
  await expect(top(page).getByRole('heading', { name: '隐私政策' })).toBeVisible()
  await button(page, '返回').click()
  // Reading the policy is not agreeing to it: the box is still empty on return.
  await expect(top(page).getByRole('checkbox')).not.toBeChecked()
  await top(page).getByRole('checkbox').check()
  await button(page, '注册并登录').dblclick()
  await expect(page).toHaveURL(/index\/schedule$/)
  // Exactly one registration, in spite of the early Enter and the double click.
  expect(sent).toEqual([expect.stringMatching(/register$/)])
  await page.reload()
  await expect(button(page, '日程')).toHaveAttribute('aria-current', 'page')

  const token = () => page.evaluate(() => localStorage.getItem('token'))
  // Puts a useless token in place of the real one. The next tab asks the server for something, and
  // the app has to replace the token without sending the user to the sign-in page. The stored
  // value is JSON, hence the inner quotes in the comparison.
  await keep(page, { token: 'run out' })
  await button(page, '规划').click()
  await expect.poll(token).not.toBe('"run out"')
  await expect(page).toHaveURL(/index\/planning$/)
  await expect(button(page, '规划')).toHaveAttribute('aria-current', 'page') // each tab has a bar of its own

  await signOut(page)
  await choose(page, '密码登录')
  await top(page).getByRole('checkbox').check()
  await fill(page, { 手机号: '13900139001', 密码: 'wrong' })
  await button(page, '登录').click()
  await seeToast(page, '手机号或密码不正确')
  // Only the password is typed again; the number and the consent have to survive the refused
  // attempt.
  await fill(page, { 密码: 'quiet-water-at-night' })
  await button(page, '登录').click()
  await expect(page).toHaveURL(/index\/schedule$/)
})

test('the sign-in page can be closed only where something is left to see; else the way back leaves the app', async ({
  page,
}) => {
  // Checks a sign-in page with nothing beneath it: no button to close it, and one step back ends
  // at 'about:blank', where the browser's page began. The app is gone after this, so a caller that
  // goes on must open it again.
  const leave = async () => {
    await expect(page).toHaveURL(/auth\/login$/)
    await expect(button(page, '登录')).toBeVisible()
    await expect(button(page, '关闭')).toHaveCount(0)
    await page.goBack()
    await expect(page).toHaveURL('about:blank')
  }
  await page.goto('/')
  await leave()
  await page.goto('/#/pages/index/records')
  await expect(top(page).getByText('欢迎来到 Tallora')).toBeVisible()
  await start(page, '/#/pages/user/customization')
  await button(page, /^自动化规则/).click()
  await dialog(page, '需要登录').getByRole('button', { name: '确定' }).click()
  // Here the customization page lies beneath, open to guests too, so the sign-in page does have a
  // button to close it.
  await button(page, '关闭').click()
  await expect(page).toHaveURL(/customization$/)

  await signIn(page, '13900139021', /customization$/)
  // The user's record must be stored before the app starts anew in the next step.
  await expect.poll(() => page.evaluate(() => localStorage.getItem('user-store'))).toContain('"id"')
  await start(page)
  await type(page, '/pages/memo/list')
  await expect(button(page, '新建备忘录')).toBeVisible()
  // Takes the session away while the memo list is open. The next address asks for a sign-in, and
  // `leave` then shows that the list is not left beneath as a place to go back to.
  await page.evaluate(() => localStorage.removeItem('token'))
  await type(page, '/pages/todo/list')
  await leave()
})

test('a user signs in with a code, once, though the first answer gets lost', async ({ page, server }) => {
  // This address is not the one of the sign-in page, but has to lead there.
  await page.goto('/#/pages/index/login')
  await expect(page).toHaveURL(/auth\/login$/)
  await expect(button(page, '获取验证码')).toBeDisabled()
  const code = await codeFor(page, '13900139002', server.dataDir)
  await expect(top(page).getByLabel('验证码')).toBeFocused()
  // Hides the outer helper of the same name within this test. It fills in the same code each time,
  // which is the point: first for the lost answer, then after signing out.
  const signIn = async () => {
    await fill(page, { 手机号: '13900139002', 验证码: code })
    await top(page).getByRole('checkbox').check()
    await button(page, '登录').click()
  }
  const loseAnswer = async (route: Route) => {
    const request = route.request()
    // not by `route.fetch`: it would keep the cookies that are lost, too
    await fetch(request.url(), { method: 'POST', headers: await request.allHeaders(), body: request.postData() })
    await route.abort()
  }
  // Only the first request is caught. The server has accepted the code by then, but the page sees
  // a broken connection, so the second click sends a code that has already served once and still
  // has to get in.
  await page.route('**/sms-login', loseAnswer, { times: 1 })
  await signIn()
  await seeToast(page, '没有收到答复，可以再试一次')
  await button(page, '登录').click()
  await expect(page).toHaveURL(/index\/schedule$/)
  await signOut(page)
  // After a completed sign-in and a sign-out, the same code must no longer work.
  await signIn()
  await seeToast(page, '验证码已失效，请重新获取')
})

test('where strangers have typed wrong codes for a number, its user signs in with two', async ({ page, server }) => {
  const mobile = '13900139037'
  await page.goto('/#/pages/auth/login')
  const code = await codeFor(page, mobile, server.dataDir)
  // Ten wrong guesses in a row. Should the real code happen to be '000000', '1' is sent in its
  // place, so that no guess can be right.
  for (let i = 0; i < 10; i++)
    await page.request.post('/api/member/auth/sms-login', {
      data: { mobile, code: code === '000000' ? '1' : '000000' },
    })
  await fill(page, { 验证码: code })
  await top(page).getByRole('checkbox').check()
  await button(page, '登录').click()
  await seeToast(page, '又发了一个验证码')
  await expect(top(page).getByLabel('第二个验证码')).toBeVisible()
  // Finds the second message by the words that follow its code. The first element of the match is
  // the whole text and is skipped; without a match `second` becomes an empty string, and the
  // sign-in below fails.
  const [, second = ''] = readFileSync(join(server.dataDir, 'outbox.txt'), 'utf8').match(/(\d{6})，用于确认/) ?? []
  await fill(page, { 第二个验证码: second })
  await button(page, '登录').click()
  await expect(page).toHaveURL(/index\/schedule$/)
})

test('the first code drops a password that nobody had confirmed, says so and offers a new one', async ({
  page,
  server,
}) => {
  const mobile = '13900139005'
  // Registers the number past the app, with no code to show whose it is. The sign-in by code
  // further down is the first proof, and it has to put this password out of use.
  await page.request.post(`${server.address}/api/member/auth/register`, { data: { mobile, password: '1234' } })
  await page.goto('/#/pages/auth/login')
  // `codeFor` runs first and fills in the number, so a single field is left to fill here.
  await fill(page, { 验证码: await codeFor(page, mobile, server.dataDir) })
  await top(page).getByRole('checkbox').check()
  await button(page, '登录').click()
  await expect(page.getByRole('dialog', { name: '提示' })).toContainText('已经停用')
  await page.getByRole('button', { name: '设置新密码' }).click()
  await expect(page.getByRole('dialog', { name: '账号' })).toContainText('修改密码')
})

test('whose number a stranger had used is asked until he has answered, and deletes only what he was told', async ({
  page,
  playwright,
  server,
}) => {
  const mobile = '13900139014'
  // A request context of its own keeps the stranger's cookies away from the page; `page.request`
  // would share them with it.
  const stranger = await playwright.request.newContext({ baseURL: server.address })
  const reply = await stranger.post('/api/member/auth/register', { data: { mobile, password: '1234' } })
  const headers = { authorization: `Bearer ${(await reply.json()).data.accessToken}` }
  // This is the one item that the question below has to count.
  await stranger.post('/api/tallora/task/create', { headers, data: { title: '陌生人的事' } })

  await page.goto('/#/pages/auth/login')
  await fill(page, { 验证码: await codeFor(page, mobile, server.dataDir) })
  await top(page).getByRole('checkbox').check()
  await button(page, '登录').click()
  const question = dialog(page, '这些是你记的吗？')
  await expect(question).toContainText('账号里有1个事项')
  await expect(card(page, '陌生人的事')).toBeVisible()
  // The question is not settled by closing the app: after a reload it must stand there again.
  await page.reload()
  await page.waitForLoadState('networkidle') // nobody answers while the app still fetches his lists
  await question.getByRole('button', { name: '不是我的' }).click()
  await expect(dialog(page, '全部删除？')).toContainText('1个事项')
  // Going back from the second dialog deletes nothing and leads to the first question, which is
  // then answered anew.
  await dialog(page).getByRole('button', { name: '返回' }).click()
  await question.getByRole('button', { name: '不是我的' }).click()
  await dialog(page).getByRole('button', { name: '全部删除' }).click()
  await expect(top(page).getByText('暂无日程')).toBeVisible()
  // A second look after a reload: the item is gone for good, and nobody is asked again.
  await page.reload()
  await expect(top(page).getByText('暂无日程')).toBeVisible()
  await expect(dialog(page)).toHaveCount(0)
})

test('where an account was closed elsewhere, a phone keeps nothing of it', async ({ page, playwright, server }) => {
  const { ask, make } = await signInAs(page, server.address)
  await make('memo', { content: '秘密' })
  await type(page, '/pages/memo/list')
  await expect(card(page, '秘密')).toBeVisible()
  // Waits until the device really holds something of the memo; otherwise the empty store at the
  // end would prove little.
  await expect.poll(() => keys(page)).toContainEqual(expect.stringContaining('memo'))
  const { mobile } = await ask('../member/user/get')
  const elsewhere = await playwright.request.newContext({ baseURL: server.address })
  const reply = await elsewhere.post('/api/member/auth/login', { data: { mobile, password: '1234' } })
  const headers = { authorization: `Bearer ${(await reply.json()).data.accessToken}` }
  await start(page, 'about:blank') // an open app would hear of it, and tell it, before it starts anew
  // Closes the account from the second client while the app is not running. The phone learns of it
  // only at its next start.
  await elsewhere.delete('/api/member/user/delete', { headers, data: { password: '1234' } })
  await page.goto('/')
  await expect(page).toHaveURL(/auth\/login$/)
  await seeToast(page, '账号已注销')
  // The same two keys that stay after an ordinary sign-out; the memo's are gone.
  await expect.poll(() => keys(page)).toEqual(['tallora_device_id', 'user-id'])
})

test('whom strangers kept out gets in with his password and a code', async ({ page, server }) => {
  const mobile = '13900139013'
  const headers = { 'content-type': 'application/json' }
  // Sent from the test itself and not from the browser, so the page gets no cookies and knows
  // nothing of the attempts.
  const post = (way: string, password: string) =>
    fetch(`${server.address}/api/member/auth/${way}`, {
      method: 'POST',
      headers,
      body: JSON.stringify({ mobile, password }),
    })
  await post('register', '1234')
  // After ten wrong passwords the right one alone is no longer enough: the app has to ask for a
  // code as well.
  await Promise.all(Array.from({ length: 10 }, () => post('login', 'wrong')))
  await page.goto('/#/pages/auth/login')
  await choose(page, '密码登录')
  await top(page).getByRole('checkbox').check()
  await fill(page, { 手机号: mobile, 密码: '1234' })
  await button(page, '登录').click()
  await seeToast(page, '请同时输入短信验证码')
  // Asking for the code fills in the number again, while the password typed before stays in the
  // form.
  await fill(page, { 验证码: await codeFor(page, mobile, server.dataDir) })
  await button(page, '登录').click()
  await expect(page).toHaveURL(/index\/schedule$/)
})

test('whoever signs in next finds nothing of the one before, in any window', async ({ page, context }) => {
  const backup = async (window: Page) => {
    await type(window, '/pages/user/setting')
    return button(window, /备份数据/)
  }
  await signIn(page, '13900139003')
  await (await backup(page)).click()
  await seeToast(page, '备份已完成')

  // A second window of the same context shares its storage with the first, so what is signed out
  // or signed in here has to show there too.
  const other = await context.newPage()
  await other.goto('/')
  await signOut(other)
  await expect(page).toHaveURL(/auth\/login$/)
  await expect(page.locator('.page')).toHaveCount(1) // no way back leads to what he had open
  await signIn(other, '13900139004')
  // The backup made above belongs to the first user, and the next one must not even see that it
  // existed.
  await expect(await backup(other)).toContainText('未备份')
  // The first window goes in by itself; nobody signs in there.
  await expect(page).toHaveURL(/index\/schedule$/)
})

test('reminders on the phone’s own screen go when somebody else signs in where a session had ended', async ({
  page,
}) => {
  await signIn(page, '13900139009')
  await installed(page)
  // Takes effect from the next load on, and runs before the app's own code. The app is shown one
  // made-up notification, whose closing leaves a mark in `sessionStorage`, which outlives a reload
  // in the same window.
  await page.addInitScript(() => {
    const notice = { close: () => sessionStorage.setItem('closed', 'yes') } as Notification
    ServiceWorkerRegistration.prototype.getNotifications = async () => [notice]
  })
  await page.evaluate(() => localStorage.removeItem('token'))
  await start(page)
  await expect(page).toHaveURL(/auth\/login$/)
  const isClosed = () => page.evaluate(() => sessionStorage.getItem('closed'))
  // A session that ends is no reason to clear the reminders; only the sign-in of another user
  // below is.
  expect(await isClosed()).toBeNull()
  await signIn(page, '13900139010')
  await expect.poll(isClosed).toBe('yes')
})

test('what a link brings is for the one who signs in next, whoever used the device before', async ({ page }) => {
  // Gives the stored text as it is, so a string comes back with its JSON quotes.
  const kept = (name: string) => page.evaluate(name => localStorage.getItem(name), name)
  await signIn(page, '13900139006')
  await installed(page) // its worker follows no redirect
  await signOut(page)
  await start(page, '/#/pages/memo/detail?id=5&spm=42.2.7.4.3')
  await expect(page).toHaveURL(/auth\/login$/)
  await page.reload() // while he read his code in another app, the phone had closed this one
  // Set up before the sign-in, as the request may go out as soon as that succeeds. Of
  // `spm=42.2.7.4.3` the part before the first dot is to arrive, as '42'.
  const told = page.waitForRequest(/brokerage-user\/bind/)
  await signIn(page, '13900139007', /memo\/detail\?id=5/)
  expect((await told).postDataJSON()).toEqual({ bindUserId: '42' })
  await page.goBack()
  await signOut(page)

  await start(page, '/invite?code=v3-Kq')
  await expect(page).toHaveURL(/auth\/login$/)
  // The first user comes back after the second, and the invitation is his, since he is the one who
  // signs in next.
  await signIn(page, '13900139006', /family\/index$/)
  expect(await kept('inviteCode')).toBe('"v3-Kq"')
})

test('a session that ends while something is written leaves everything as it was, behind the sign-in page', async ({
  page,
  server,
}) => {
  const mobile = '13900139008'
  await signIn(page, mobile)
  const kept = (name: string) => page.evaluate(name => JSON.parse(localStorage.getItem(name) ?? '""'), name)
  // Waits until the stored record belongs to the user signed in, before his session is taken from
  // him.
  await expect.poll(() => kept('user-store')).toMatchObject({ id: await kept('user-id') })
  await type(page, '/pages/memo/list')
  await button(page, '新建备忘录').click()
  await dialog(page).getByPlaceholder('备忘内容...').fill('写到一半')

  // signed out from elsewhere, and the app comes back to the front
  const headers = { authorization: `Bearer ${await kept('token')}` }
  await page.request.post(`${server.address}/api/member/auth/logout`, { headers })
  // Away and back again: on return to the front the app has to notice that its session is over.
  for (const isHidden of [true, false]) await hide(page, isHidden)
  await expect(page).toHaveURL(/auth\/login$/)
  await seeToast(page, '您的登陆已过期')
  await signIn(page, mobile, /memo\/list$/)
  await expect(top(page).getByText('示例数据')).toHaveCount(0)
  // The dialog and its text have outlived the sign-in, as `signIn` finds itself on the sign-in
  // page and loads nothing. Now the memo can be saved as if nothing had happened.
  await dialog(page).getByRole('button', { name: '完成' }).click()
  await expect(card(page, '写到一半')).toBeVisible()
})

test('a save that finds the session over leaves its form after the sign-in; another window is where it was', async ({
  page,
  context,
  server,
}) => {
  const mobile = '13900139020'
  await signIn(page, mobile)
  const userId = () => page.evaluate(() => JSON.parse(localStorage.getItem('user-store') ?? '{}').id)
  await expect.poll(userId).toBeTruthy()
  const other = await context.newPage()
  await other.goto('/')
  await type(other, '/pages/memo/list')
  await expect(button(other, '新建备忘录')).toBeVisible()
  await type(page, '/pages/todo/edit')
  await top(page).getByRole('textbox', { name: '任务标题' }).fill('交房租')

  const token = await page.evaluate(() => JSON.parse(localStorage.getItem('token') ?? ''))
  await page.request.post(`${server.address}/api/member/auth/logout`, { headers: { authorization: `Bearer ${token}` } })
  // Saving is what discovers the lost session, and both windows have to go to the sign-in page,
  // though only one of them asked the server.
  await button(page, '保存').click()
  for (const window of [page, other]) await expect(window).toHaveURL(/auth\/login$/)
  // A fixed wait, because there is no event to wait for: the form must not be left while the save
  // is unfinished.
  await page.waitForTimeout(1000) // by now the form would have been left
  await signIn(page, mobile)
  // The save is completed after the sign-in without another click, and the card shows it.
  await expect(card(page, '交房租')).toBeVisible()
  // Signing in at one window brings the other back to the list it had open.
  await expect(other).toHaveURL(/memo\/list$/)
})
