// Signing in and looking after an account without leaving the page that asked for it.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page, Route } from '@playwright/test'
import { expect, seeToast, test } from './fixture'

const popup = (page: Page) => page.getByRole('dialog', { name: '账号' })
const tap = (page: Page, name: string) => popup(page).getByRole('button', { name, exact: true }).click()
async function fill(page: Page, fields: Record<string, string>) {
  for (const [label, text] of Object.entries(fields)) await popup(page).getByLabel(label).fill(text)
}
/** Opens a pane as the account's page does. */
const open = (page: Page, pane: string) =>
  page.evaluate(name => {
    const { __vue_app__: app } = document.querySelector('#app') as unknown as {
      __vue_app__: { config: { globalProperties: { $pinia: { state: { value: { modal: { auth: string } } } } } } }
    }
    app.config.globalProperties.$pinia.state.value.modal.auth = name
  }, pane)

test('a user resets a password, signs in, and changes number and password', async ({ page, server }) => {
  const post = async (path: string, data: object) =>
    (await page.request.post(`${server.address}/api/member/auth/${path}`, { data })).json()
  /** Has a code sent and types it, as its receiver would. */
  async function enterCode(mobile: string) {
    await tap(page, '获取验证码')
    await expect(popup(page).getByRole('button', { name: /^\d+s$/ })).toBeDisabled()
    const message = readFileSync(join(server.dataDir, 'outbox.txt'), 'utf8').split(mobile).at(-1)
    await fill(page, { 验证码: message?.match(/\d{6}/)?.[0] ?? '' })
  }
  expect(await post('register', { mobile: '13900139011', password: 'forgotten' })).toMatchObject({ code: 0 })

  await page.goto('/#/pages/sync/test')
  await page.getByRole('button', { name: '获取云端版本' }).click()
  await tap(page, '忘记密码')
  await fill(page, { 手机号: '13900139011', 密码: 'river-stone' })
  await enterCode('13900139011')
  await tap(page, '确认')

  await fill(page, { 账号: '13900139011', 密码: 'forgotten' })
  await tap(page, '登录')
  await seeToast(page, '手机号或密码不正确')
  await fill(page, { 密码: 'river-stone' })
  await popup(page).getByRole('radio', { name: '我拒绝遵守' }).check()
  await tap(page, '登录')
  await seeToast(page, '您已拒绝协议，无法继续登录')
  await popup(page).getByRole('radio', { name: '我已阅读并同意遵守' }).check()
  await tap(page, '登录')
  await expect(popup(page)).toBeHidden()
  await expect(page).toHaveURL(/sync\/test$/)

  await open(page, 'changeMobile')
  await fill(page, { 密码: 'river-stone', 手机号: '13900139012' })
  await enterCode('13900139012')
  // the answer gets lost: the app finds out that it is done
  const loseAnswer = async (route: Route) => {
    await route.fetch()
    await route.abort()
  }
  await page.route('**/update-mobile', loseAnswer, { times: 1 })
  await tap(page, '确认')
  await expect(popup(page)).toBeHidden()

  // with this answer his new session gets lost: the app finds out that the new password holds, and lets him in by it
  await page.route('**/update-password', loseAnswer, { times: 1 })
  await open(page, 'changePassword')
  await enterCode('13900139012')
  await fill(page, { 密码: 'green-hills' })
  await tap(page, '确认')
  await seeToast(page, '密码已修改')
  await expect(popup(page)).toBeHidden()
  expect(await post('login', { mobile: '13900139012', password: 'green-hills' })).toMatchObject({ code: 0 })
})
