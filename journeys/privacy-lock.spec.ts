// Whoever takes up the phone of a user with a passcode gives it first, whatever way he tries.
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { hashPasscode } from '../core/setting'
import { button, dialog, expect, keep, seeToast, signIn, start, test, top, type } from './fixture'

const unlockUrl = /profile\/privacy-unlock/

/**
 * Stores the lock twice: on the server as a JSON string, and in the device's cache together with
 * the user's id. Only the hash of the passcode goes into either. The page is not restarted here,
 * so a test that wants the lock to show has to start it or pocket it.
 */
async function signInLocked(page: Page, address: string, passcode: string) {
  const { userId, set } = await signIn(page, address)
  const privacyConfig = { enabled: true, passcodeHash: hashPasscode(passcode) }
  await set({ privacyMode: true, privacyConfig: JSON.stringify(privacyConfig) })
  await keep(page, { 'tallora-profile-settings-cache': { userId, privacyConfig } })
}
/**
 * Taps one key per digit and adds to whatever the field already holds. It does not wait for the
 * outcome, so wrong passcodes can be tried with it too.
 */
async function unlock(page: Page, passcode: string) {
  for (const digit of passcode) await top(page).getByRole('button', { name: digit, exact: true }).click()
  await top(page).getByRole('button', { name: '解锁进入' }).click()
}
/** The app leaves the screen for so long, as its clock tells. */
const pocket = (page: Page, seconds: number) =>
  page.evaluate(seconds => {
    const key = 'tallora-privacy-unlocked-at'
    // Moves the stored time of unlocking back instead of waiting, before the page is told that it
    // was hidden and shown. With 0 seconds the time stays and only the events are sent.
    localStorage.setItem(key, String(JSON.parse(localStorage.getItem(key) ?? '0') - seconds * 1000))
    for (const hidden of [true, false]) {
      Object.defineProperty(document, 'hidden', { configurable: true, value: hidden })
      document.dispatchEvent(new Event('visibilitychange'))
    }
  }, seconds)

/** Every page that came into sight, frame by frame. */
const watchScreen = (page: Page) =>
  page.addInitScript(() => {
    const seen = new Set<string>()
    Object.assign(window, { seen })
    const look = () => {
      // Pages under a fully transparent container do not count, as the user cannot see them.
      const isVeiled = getComputedStyle(document.querySelector('.pages') ?? document.body).opacity === '0'
      for (const el of document.querySelectorAll<HTMLElement>('.page'))
        if (!isVeiled && el.style.display !== 'none') seen.add(el.dataset.route ?? '')
      requestAnimationFrame(look)
    }
    requestAnimationFrame(look)
  })
const seen = (page: Page) =>
  page.evaluate(async () => {
    await new Promise(requestAnimationFrame) // what is there already may not have been looked at yet
    return [...(window as unknown as { seen: Set<string> }).seen]
  })

test('the lock opens before anything else, and only to the passcode', async ({ page, server }) => {
  await signInLocked(page, server.address, '2580')
  // Must come before the start, because an init script only reaches documents loaded after it.
  await watchScreen(page)
  await start(page, '/#/pages/index/apps')
  const field = top(page).getByLabel('隐私密码')
  await expect(field).toBeFocused()

  const ways = [
    () => page.goBack(),
    () => type(page, '/pages/index/planning'),
    () => page.reload(),
    () => page.goForward(),
    () => start(page, '/#/pages/todo/list'),
  ]
  for (const way of ways) {
    await way()
    await expect(field).toBeVisible()
    await expect(page).toHaveURL(unlockUrl)
    // Checks more than the final state: a guarded page that flashed up for a single frame would be
    // in the list.
    await expect.poll(() => seen(page)).toEqual(['pages/profile/privacy-unlock'])
  }

  // Three digits are too few and stay in the field, so the single 0 that follows completes 2580.
  await unlock(page, '258')
  await expect(top(page).getByRole('alert')).toHaveText('请输入 4 到 6 位隐私密码')
  await unlock(page, '0')
  await expect(page).toHaveURL(/todo\/list$/)

  // Ten seconds away leave the page open; a further twenty bring the lock.
  await pocket(page, 10)
  await expect(page).toHaveURL(/todo\/list$/)
  await pocket(page, 20)
  await expect(page).toHaveURL(unlockUrl)
  // Typed without a click first, so the field must have the focus. A wrong passcode empties it, or
  // the next digits would be added to 0000.
  await page.keyboard.type('0000')
  await page.keyboard.press('Enter')
  await expect(top(page).getByRole('alert')).toHaveText('隐私密码不正确，请重新输入')
  await expect(field).toHaveValue('')
  await page.keyboard.type('2580')
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL(/todo\/list$/)
})

test('where the lock never opens, it waits for the next page', async ({ page, server }) => {
  await signInLocked(page, server.address, '123456')
  // The protocol can be read without the passcode, though the lock is on. The next guarded page
  // asks for it.
  await start(page, '/#/pages/public/protocol')
  await expect(page.getByRole('heading', { name: '用户协议' })).toBeVisible()
  await type(page, '/pages/index/planning')
  await expect(page).toHaveURL(unlockUrl)
  await start(page, '/#/pages/auth/login') // which sends on whoever is signed in
  await expect(page).toHaveURL(unlockUrl)
  await unlock(page, '123456')
  // The login page sends a signed-in user to the schedule, and the lock remembers that as the page
  // to open.
  await expect(page).toHaveURL(/index\/schedule$/)
})

test('a user is asked for no one else’s passcode, not even where the lock was open already', async ({
  page,
  context,
  server,
}) => {
  await signInLocked(page, server.address, '2580')
  await start(page)
  await expect(page).toHaveURL(unlockUrl)

  // Two pages of one context share localStorage, so this sign-in changes the user beneath the
  // first page while it shows the lock.
  const other = await context.newPage()
  await signIn(other, server.address)
  // No time passes; the events alone make the first page look again and find a user without a
  // lock.
  await pocket(page, 0)
  await expect(page).toHaveURL(/index\/schedule$/)
  await expect(button(page, '日程')).toBeVisible()
})

test('who forgot his passcode is in again with a code, on every device', async ({ page, browser, server }) => {
  await signInLocked(page, server.address, '2580')
  // Copies cookies and localStorage, so the tablet opens with the same session and needs no
  // sign-in.
  const session = await page.context().storageState()
  const tablet = await (await browser.newContext({ storageState: session })).newPage()
  await start(page, '/#/pages/memo/list')
  await expect(page).toHaveURL(unlockUrl)
  // a new device hears of the lock when its user signs in
  await tablet.addInitScript(() => sessionStorage.length || localStorage.removeItem('tallora-profile-settings-cache'))
  await tablet.addInitScript(() => sessionStorage.setItem('opened', 'once'))
  await start(tablet, `${server.address}/#/pages/memo/list`)
  // Waits until the app has written the setting again, as the lock cannot be expected before that.
  await tablet.waitForFunction(() => localStorage.getItem('tallora-profile-settings-cache'))
  await pocket(tablet, 0)
  await expect(tablet).toHaveURL(unlockUrl)

  await button(page, '忘记隐私密码？').click()
  const sheet = dialog(page, '忘记隐私密码')
  await sheet.getByRole('button', { name: '获取验证码' }).click()
  await seeToast(page, '验证码在服务器的 outbox.txt 里')
  // Takes the six digits that stand right before the words about closing the passcode; the
  // lookahead leaves those words out of the match. The file is read after the toast, which says
  // that the code is there.
  const [code = ''] =
    (await readFile(join(server.dataDir, 'outbox.txt'), 'utf8')).match(/\d{6}(?=，用于关闭隐私密码)/) ?? []
  await sheet.getByRole('textbox', { name: '请输入验证码' }).fill(code)
  await sheet.getByRole('button', { name: '关闭隐私密码' }).click()
  await expect(page).toHaveURL(/memo\/list$/)

  // The tablet never gets a passcode: coming back and reloading must be enough for it to learn
  // that the lock is off.
  await pocket(tablet, 0)
  await tablet.reload()
  await expect(tablet).toHaveURL(/memo\/list$/)
  await tablet.context().close()
})

test('a session that ends leaves nothing open that the lock had guarded', async ({ page, server }) => {
  await signInLocked(page, server.address, '2580')
  await expect.poll(() => page.evaluate(() => localStorage.getItem('user-store'))).toBeTruthy()
  await type(page, '/pages/memo/list')
  await expect(button(page, '新建备忘录')).toBeVisible()
  const token = await page.evaluate(() => JSON.parse(localStorage.getItem('token') ?? ''))
  // Ends the session on the server directly, so the app still holds its token and has to find out
  // by itself.
  await page.request.post(`${server.address}/api/member/auth/logout`, { headers: { authorization: `Bearer ${token}` } })
  await pocket(page, 60)
  await expect(page).toHaveURL(/auth\/login$/)
  // A single page in the document: the memo list must not stay beneath the login page, not even
  // hidden.
  await expect(page.locator('.page')).toHaveCount(1)
})
