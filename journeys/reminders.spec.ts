// What the app tells by itself while it is open.
import type { Page } from '@playwright/test'
import { hashPasscode } from '#core/setting'
import { button, expect, keep, signIn, test, top, type } from './fixture'

/** Where the page and the server's asker are. */
const soon = () => new Date(Date.now() + 3000).toLocaleString('sv-SE', { timeZone: 'Asia/Shanghai' })

async function nextMinute(page: Page) {
  // while the device still asks what is new, a minute more makes no second question
  await page.waitForFunction(async () =>
    (await navigator.locks.query()).held?.every(({ name }) => name !== 'reminders'),
  )
  await page.clock.runFor(60_000)
}
/** The device has asked once: what comes from here on is news. */
const listening = (page: Page) =>
  expect.poll(() => page.evaluate(() => localStorage.getItem('tallora-notification-shown'))).toBe('0')

test('a reminder rings once, opens its task, and stands in the centre', async ({ page, server }) => {
  await page.clock.install()
  const user = await signIn(page, server.address)
  await listening(page)

  await user.make('task', { title: '交房租', reminderTime: soon() })
  const notice = page.getByRole('alert')
  await expect.poll(() => user.ask('notification/unread')).toMatchObject([{ title: '交房租' }])
  await nextMinute(page)
  await expect(notice).toContainText('交房租')

  await page.reload()
  await expect(top(page)).toBeVisible()
  await nextMinute(page)
  await type(page, '/pages/notification/index')
  await expect(button(page, /交房租.*任务提醒/)).toBeVisible()
  await expect(notice).toBeHidden()

  await user.make('notification', { type: 'SYSTEM', title: '休息一下' })
  await nextMinute(page)
  await notice.getByRole('button', { name: '休息一下' }).click()
  await expect(top(page).getByRole('img', { name: '未读' })).toHaveCount(1)
  await button(page, /交房租/).click()
  await expect(page).toHaveURL(/todo\/detail\?id=\d+$/)
  await expect.poll(() => user.ask('notification/unread')).toEqual([])
})

test('silence that was asked for on another device holds here', async ({ page, server }) => {
  await page.clock.install()
  const { set, make } = await signIn(page, server.address)
  await listening(page)
  const tell = async (title: string, dndEnabled: boolean) => {
    await set({ reminderConfig: JSON.stringify({ dndEnabled }) })
    await make('notification', { type: 'SYSTEM', title })
    const isAsked = page.waitForResponse(/setting\/get/)
    await nextMinute(page)
    await isAsked
  }
  await tell('安静', true)
  await expect(page.getByRole('alert')).toBeHidden()
  await tell('休息一下', false)
  await expect(page.getByRole('alert')).toContainText('休息一下')
})

test('over the privacy lock only the kind shows, and what a tap opens waits below it', async ({ page, server }) => {
  await page.clock.install()
  const { userId, set, make } = await signIn(page, server.address)
  await listening(page)
  const privacyConfig = { enabled: true, passcodeHash: hashPasscode('2580') }
  await set({ privacyMode: true, privacyConfig: JSON.stringify(privacyConfig) })
  await keep(page, { 'tallora-profile-settings-cache': { userId, privacyConfig } })
  await page.reload()
  await expect(top(page).getByLabel('隐私密码')).toBeVisible()
  await make('notification', { type: 'ANNIVERSARY', title: '妈妈生日', content: '3月15日就到了', relatedId: 1 })
  await nextMinute(page)
  await expect(page.getByRole('alert').last()).toHaveText('纪念日提醒')
  await page.getByRole('button', { name: '纪念日提醒' }).click()
  // its page comes below the lock, out of sight
  await page.waitForFunction(() => JSON.stringify(history.state).includes('index/records'))
  await expect(page).toHaveURL(/privacy-unlock/)
  for (const digit of '2580') await button(page, digit).click()
  await button(page, '解锁进入').click()
  await expect(page).toHaveURL(/index\/records$/)
})
