// What the app tells by itself while it is open.
import type { Page } from '@playwright/test'
import { hashPasscode } from '#core/setting'
import { startPushService } from '../server/push-service'
import { button, card, dialog, expect, installed, keep, signIn, start, startServer, test, top, type } from './fixture'

/** Where the page and the server's asker are. */
const soon = () => new Date(Date.now() + 3000).toLocaleString('sv-SE', { timeZone: 'Asia/Shanghai' })

/**
 * Moves the page's clock on by a minute, so that the device asks the server again. The test must
 * have installed the fake clock first. An empty list of held locks passes the wait at once; a list
 * that is missing keeps it waiting.
 */
async function nextMinute(page: Page) {
  // while the device still asks what is new, a minute more makes no second question
  await page.waitForFunction(async () =>
    (await navigator.locks.query()).held?.every(({ name }) => name !== 'reminders'),
  )
  await page.clock.fastForward(60_000) // run through, it would end the patience with which the device asks in it
}
/** The device has asked once: what comes from here on is news. */
const listening = (page: Page) =>
  expect.poll(() => page.evaluate(() => localStorage.getItem('tallora-notification-shown'))).toBe('0')

test('a reminder rings once, opens its task, and stands in the centre', async ({ page, server }) => {
  // Installed before the page loads, so that the app's timers run on the fake clock from the
  // beginning.
  await page.clock.install()
  const user = await signIn(page, server.address)
  // What exists at the first question counts as known. Anything made before this point might
  // therefore never ring.
  await listening(page)

  // The time is three seconds ahead by the test's own clock, not the page's, and is written
  // without a zone as Shanghai time: at 08:00:00 UTC it ends in 16:00:03.
  await user.make('task', { title: '交房租', reminderTime: soon() })
  const notice = page.getByRole('alert')
  // The server needs real seconds to turn the due reminder into a notification. If the page's
  // clock were moved before that, the device would ask too early and find nothing.
  await expect.poll(() => user.ask('notification/unread')).toMatchObject([{ title: '交房租' }])
  await nextMinute(page)
  await expect(notice).toContainText('交房租')

  await page.reload()
  await expect(top(page)).toBeVisible()
  // Another round of asking after the reload: the same notification must not ring a second time.
  await nextMinute(page)
  await type(page, '/pages/notification/index')
  // Seeing the entry first proves that the page has its data, so the hidden notice after it means
  // something.
  await expect(button(page, /交房租.*任务提醒/)).toBeVisible()
  await expect(notice).toBeHidden()
  await page.goBack()

  await user.make('notification', { type: 'SYSTEM', title: '休息一下' })
  await nextMinute(page)
  await notice.getByRole('button', { name: '休息一下' }).click()
  // Two notifications exist by now. The tap on '休息一下' has marked that one as read, which leaves
  // only '交房租' unread.
  await expect(top(page).getByRole('img', { name: '未读' })).toHaveCount(1)
  await button(page, /交房租/).click()
  await expect(page).toHaveURL(/todo\/detail\?id=\d+$/)
  await expect.poll(() => user.ask('notification/unread')).toEqual([])
})

test('silence that was asked for on another device holds here', async ({ page, server }) => {
  await page.clock.install()
  const { set, make } = await signIn(page, server.address)
  await listening(page)
  // Changes the setting on the server, as another device would, then makes a notification and lets
  // the page ask. The wait for the setting is begun first and awaited last: when the function
  // returns, the page has fetched the new setting.
  const remind = async (title: string, dndEnabled: boolean) => {
    const isAsked = page.waitForResponse(/setting\/get/) // news of it may come at once
    await set({ reminderConfig: JSON.stringify({ dndEnabled }) })
    await make('notification', { type: 'SYSTEM', title })
    await nextMinute(page)
    await isAsked
  }
  await remind('安静', true)
  // A hidden notice alone could also mean that nothing arrived at all. The second call, with the
  // silence lifted, shows that the same path does ring.
  await expect(page.getByRole('alert')).toBeHidden()
  await remind('休息一下', false)
  await expect(page.getByRole('alert')).toContainText('休息一下')
})

test('over the privacy lock only the kind shows, and what a tap opens waits below it', async ({ page, server }) => {
  await page.clock.install()
  const { userId, set, make } = await signIn(page, server.address)
  await listening(page)
  // Hashed with the app's own function, so that typing 2580 opens the lock later on.
  const privacyConfig = { enabled: true, passcodeHash: hashPasscode('2580') }
  // The server and the device's cache get the same configuration, as a JSON string here and as an
  // object below, so the reloaded page meets the lock whichever it reads first.
  await set({ privacyMode: true, privacyConfig: JSON.stringify(privacyConfig) })
  await keep(page, { 'tallora-profile-settings-cache': { userId, privacyConfig } })
  await page.reload()
  await expect(top(page).getByLabel('隐私密码')).toBeVisible()
  const countdown = await make('countdown', { title: '妈妈生日', targetDate: '2027-03-15' })
  // The notification has to point at the countdown just made, so its id is taken from the answer.
  const { data: relatedId } = await countdown.json()
  await make('notification', { type: 'ANNIVERSARY', title: '妈妈生日', content: '3月15日就到了', relatedId })
  await nextMinute(page)
  // The whole text must equal the kind. Neither the title '妈妈生日' nor the content may show while
  // the lock is up.
  await expect(page.getByRole('alert').last()).toHaveText('纪念日提醒')
  await page.getByRole('button', { name: '纪念日提醒' }).click()
  // its page comes below the lock, out of sight
  await page.waitForFunction(() => JSON.stringify(history.state).includes('countdown/detail'))
  // The history already holds the countdown's page, yet the address still shows the lock. Only the
  // right passcode uncovers it.
  await expect(page).toHaveURL(/privacy-unlock/)
  const unlock = async () => {
    // The digits are tapped one by one on the keypad: 2, 5, 8, 0.
    for (const digit of '2580') await button(page, digit).click()
    await button(page, '解锁进入').click()
  }
  await unlock()
  await expect(page).toHaveURL(/countdown\/detail\?id=\d+$/)

  // the same, tapped while the app was closed
  await page.clock.runFor(60_000)
  // The address carries the kind and the related id, which is enough to find the countdown's page
  // once the lock is open.
  await start(page, `/#/pages/notification/index?id=1&type=ANNIVERSARY&relatedId=${relatedId}`)
  await expect(page).toHaveURL(/privacy-unlock/)
  await unlock()
  await expect(page).toHaveURL(/countdown\/detail\?id=\d+$/)
})

test('a reminder reaches a phone on which the app is closed, and a tap opens its task', async ({
  page,
  context,
}, info) => {
  const service = await startPushService()
  const env = { PUSH_SERVICES: service.address }
  // Reassigned below, when a second server starts on the same data folder.
  let server = await startServer(info.outputPath('data'), { env })
  // the tests' browser has no maker's service, and shows no notifications
  await page.addInitScript(({ endpoint, site: _, ...keys }) => {
    Object.defineProperty(Notification, 'permission', { value: 'granted' })
    const subscription = { toJSON: () => ({ endpoint, keys }) }
    Object.assign(PushManager.prototype, { getSubscription: async () => null, subscribe: async () => subscription })
  }, service.subscription)
  const { make } = await signIn(page, server.address)
  await installed(page)
  await type(page, '/pages/notification/settings')
  await expect(top(page).getByText('也会按时提醒')).toBeVisible()
  await button(page, '测试提醒').click()
  // The test message proves the way from the server to the push service while the app is still
  // open.
  await expect.poll(() => service.messages).toMatchObject([{ title: '澄序记提醒测试' }])

  // With the app's page gone, nothing on the device can ask for news. What arrives now was sent by
  // the server.
  await page.goto('about:blank')
  await make('task', { title: '交房租', reminderTime: soon() })
  // The reminder is three seconds ahead, so a quick restart comes before it is due, and the new
  // server has to find it in the stored data. The port stays the same because the browser ties
  // storage and the service worker to the origin.
  await server.stop()
  server = await startServer(info.outputPath('data'), { env, port: new URL(server.address).port })
  // The test message was the first, the task's reminder is the second.
  await expect.poll(() => service.messages.length).toBe(2)
  const [, message] = service.messages

  await start(page, server.address)
  await expect(button(page, '日程')).toBeVisible()
  // A mark on the window, which loading a new document would wipe out.
  await page.evaluate(() => Object.assign(window, { isSame: true }))
  // Runs inside the service worker. The replaced showNotification remembers the title and at once
  // sends a click with the same data, as if the user had tapped. The message is stringified twice:
  // once into the payload, once into a literal within this source. The last line is read right
  // after the dispatch, so the push handler has to call showNotification before it awaits
  // anything.
  const shown = await context.serviceWorkers()[0]!.evaluate(`
    let shown = ''
    registration.showNotification = async (title, { data }) => {
      shown = title
      dispatchEvent(Object.assign(new ExtendableEvent('notificationclick'), { notification: { data, close() {} } }))
    }
    dispatchEvent(new PushEvent('push', { data: ${JSON.stringify(JSON.stringify(message))} }))
    shown`)
  expect(shown).toBe('交房租')
  await expect(page).toHaveURL(/todo\/detail\?id=\d+$/)
  expect(await page.evaluate(() => 'isSame' in window)).toBe(true) // what was being typed is still there
  // without an open window the worker opens one at this address
  await start(page, `${server.address}/#/pages/notification/index?${new URLSearchParams(message?.about)}`)
  await expect(page).toHaveURL(/todo\/detail\?id=\d+$/)
  await server.stop()
  service.stop()
})

/** Nobody has been asked yet whether the app may notify him. */
const unasked = (page: Page) =>
  page.addInitScript(() => {
    // The answer lives in the document: it starts as 'default', turns to 'denied' on the first
    // request, and would be 'default' again after a fresh load.
    let permission = 'default'
    Object.defineProperty(Notification, 'permission', { get: () => permission })
    Notification.requestPermission = async () => (permission = 'denied') as NotificationPermission
  })

test('a notice leaves free what saves a form, and waits while there is a question', async ({ page, server }) => {
  await unasked(page)
  await signIn(page, server.address)
  await listening(page)
  await button(page, '记一句').click()
  await dialog(page, '记一句').getByRole('textbox').fill('提醒我明天上午9点开会')
  await dialog(page, '记一句').getByRole('button', { name: '创建' }).click()
  await expect(page.getByRole('alert')).toBeVisible()
  await type(page, '/pages/goal/edit')
  // A trial click makes all the checks of a real one, including that nothing lies over the button,
  // but doesn't press it.
  await button(page, '保存').click({ trial: true }) // nothing that is covered can be tapped
  // With something typed, going back brings up a dialog, and the notice has to give way to it.
  await top(page).getByPlaceholder('请输入目标名称').fill('跑步')
  await page.goBack()
  await expect(dialog(page)).toBeVisible()
  await expect(page.getByRole('alert')).toBeHidden()
})

test('the first reminder says what it lacks to ring with the app closed, and asks for that once', async ({
  page,
  server,
}) => {
  await unasked(page)
  await signIn(page, server.address)
  await listening(page)
  const notice = page.getByRole('alert')
  // Waits for a card with the title and not the whole line, because the app takes the time out:
  // '提醒我明天上午9点开会' becomes '开会'.
  const write = async (line: string, title: string) => {
    await button(page, '记一句').click()
    await dialog(page, '记一句').getByRole('textbox').fill(line)
    await dialog(page, '记一句').getByRole('button', { name: '创建' }).click()
    await expect(card(page, title)).toBeVisible()
  }
  // A line without a time needs no reminder, so nothing may be asked yet.
  await write('买菜', '买菜')
  await expect(notice).toBeHidden()
  await write('提醒我明天上午9点开会', '开会')
  await expect(notice).toContainText('请先开启通知')
  // The notice must not cover any of these buttons. Trial clicks prove it without leaving the
  // page.
  for (const free of ['下一周', '记一句', '应用']) await button(page, free).click({ trial: true })
  await button(page, '新建日程').click()
  await button(page, '选择日期和时间').click()
  await dialog(page, '选择日期和时间').getByRole('button', { name: '重复' }).click({ trial: true })
  // Tapped while the dialog is open, so the notice has to stay within reach above it. The stub
  // answers the request with a refusal, which the pages below then report.
  await notice.getByRole('button', { name: '开启通知', exact: true }).click()
  await dialog(page, '选择日期和时间').getByRole('button', { name: '取消' }).click()
  await page.keyboard.press('Escape')
  await type(page, '/pages/notification/settings')
  await expect(top(page).getByText('不会提醒：通知被关闭了')).toBeVisible()
  await type(page, '/pages/index/user')
  await expect(button(page, /提醒设置.*仅打开时/)).toBeVisible()
  await type(page, '/pages/index/schedule')
  await write('提醒我明天上午10点看牙', '看牙')
  // This is a reminder like the one before, but the question has been put once and isn't repeated.
  await expect(notice).toBeHidden()
})

test('the focus timer ends on whatever page one is, also after a restart', async ({ page, server }) => {
  await page.clock.install()
  const { ask } = await signIn(page, server.address)
  await type(page, '/pages/focus/timer')
  await button(page, '开始专注').click()
  // The session has to be on the server before the page is left, or there might be nothing to take
  // up after the restart.
  await expect.poll(() => ask('focus-session/active')).toMatchObject({ status: 1 })
  // An image of the same origin: no app runs there, but its local storage can still be written.
  await page.goto('/icons/app-192.png') // the app is closed
  // A value the app itself would not leave. When it turns back into 'true', the restarted app has
  // taken up the timer, and only then may the clock jump.
  await keep(page, { 'tallora-focus-runs': 1 })
  await start(page)
  await page.waitForFunction(() => localStorage.getItem('tallora-focus-runs') === 'true') // it is followed again
  await page.clock.fastForward(25 * 60_000)
  const notice = page.getByRole('alert')
  await expect(notice).toContainText('专注完成')
  await notice.getByRole('button', { name: '专注完成' }).click()
  await expect(button(page, '开始专注')).toBeVisible()
})
