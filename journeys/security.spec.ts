// The account's own page: what can't be undone touches its user alone; and it can be read in every theme.
import type { Page, Route } from '@playwright/test'
import { dialog, expect, keep, keys, seeToast, signIn, start, test, top } from './fixture'

const row = (page: Page, name: string) => top(page).getByRole('button', { name })
const confirm = (page: Page, name: string) => dialog(page).getByRole('button', { name }).click()
/** Up to the last button, which it answers. */
async function leave(page: Page) {
  await start(page, '/#/pages/user/info')
  await row(page, '注销账号').click()
  await confirm(page, '确定注销')
  await confirm(page, '我确定')
  await dialog(page, '账号').getByLabel('密码').fill('1234')
  // The button is returned unpressed, so a test can first arrange how the server will answer. A
  // locator looks its element up anew each time and can be clicked again after a refusal.
  return dialog(page, '账号').getByRole('button', { name: '注销', exact: true })
}

test('a user clears this device, and then ends the account', async ({ page, server }) => {
  const { userId } = await signIn(page, server.address)
  // Backups are filed under their owner's id. The one placed below as 'aside:0:…' must turn up as
  // 'own:0:…', and the unmarked one under the id of this user.
  const [others, own] = [0, userId].map(id => `own:${id}:tallora-local-backup`)
  // A change that failed to sync, so the dialog has one loss to warn of.
  const change = { id: 'change_1', dataType: 'task', operation: 'create', data: { title: '买菜' }, userId }
  await keep(page, {
    'aside:0:tallora-local-backup': '别人的备份', // as an earlier version of the app left it
    tallora_theme: 'dark',
    'tallora-local-backup': '我的',
    tallora_failed_changes: [change],
  })
  await start(page, '/#/pages/user/info')

  await row(page, '清空数据').click()
  await expect(dialog(page)).toContainText('有 1 项改动还没有同步')
  await confirm(page, '确定清空')
  await expect(page).toHaveURL(/index\/profile$/)
  const kept = await keys(page)
  // Clearing keeps the backups, the theme and the sign-in. The check after it makes sure that no
  // stored lists or changes remain.
  expect(kept).toEqual(expect.arrayContaining([others, own, 'tallora_theme', 'token']))
  expect(kept.filter(key => /^(change|list|part|news):/.test(key))).toEqual([])

  // The refusal stands in the body only. The response itself arrives with status 200, so the app
  // has to read the code.
  const refused = { code: 500, msg: '稍后再试', data: null }
  await page.route('**/member/user/delete', route => route.fulfill({ json: refused }))
  const end = await leave(page)
  await end.click()
  await seeToast(page, '稍后再试')
  await expect(page).toHaveURL(/user\/info$/)
  await page.unroute('**/member/user/delete')
  // The dialog and the typed password are still there after the refusal, so one more click is
  // enough.
  await end.click()
  await seeToast(page, '注销申请已提交')
  await expect(page).toHaveURL(/auth\/login$/)
  // An exact list this time: the user's own backup, theme and token are gone, while the other
  // user's backup stays.
  await expect.poll(() => keys(page)).toEqual([others, 'tallora_device_id', 'user-id'])
})

test('an account that ended without an answer leaves nothing on the device either', async ({ page, server }) => {
  await signIn(page, server.address)
  const end = await leave(page)
  // The request does reach the server, which ends the account, but the page sees only a broken
  // connection.
  const loseAnswer = async (route: Route) => {
    await route.fetch()
    await route.abort()
  }
  // Just the first request loses its answer. Whatever the app asks next gets a real one, so it can
  // find out that the account is gone.
  await page.route('**/member/user/delete', loseAnswer, { times: 1 })
  await end.click()
  await seeToast(page, '注销申请已提交')
  await expect.poll(() => keys(page)).toEqual(['tallora_device_id', 'user-id'])
})

/** Words, and what they stand on. */
const pairs = [
  ...['text', 'text-2', 'text-3', 'primary-deep'].flatMap(ink => ['bg', 'card', 'fill'].map(ground => [ink, ground])),
  ...['success', 'warning', 'danger'].flatMap(ink => ['bg', 'card', `${ink}-soft`].map(ground => [ink, ground])),
  ['primary-deep', 'primary-soft'],
  ['on-primary', 'primary'],
].map(pair => pair.map(name => `--color-${name}`))
// Added afterwards because these names don't take the '--color-' prefix. With them there are 24
// pairs: 12, 9 and 2 from above, and this one.
pairs.push(['--van-button-default-color', '--van-button-default-background'])

test('every theme can be read', async ({ page, server }) => {
  const { set } = await signIn(page, server.address)
  for (const theme of ['light', 'ocean', 'sakura', 'warm', 'nature', 'dark', 'midnight']) {
    // Theme on the server and on the device alike, so that neither replaces the other during the
    // measurement.
    await set({ theme })
    await keep(page, { tallora_theme: theme })
    await start(page, '/#/pages/user/info')
    await expect(row(page, '清空数据')).toBeVisible()
    const contrasts = await page.locator('.themed').evaluate((root, pairs) => {
      // Placed inside the themed element, since the variables are to be resolved as they apply
      // there.
      const probe = root.appendChild(document.createElement('i'))
      // With a transition the computed colour could be one halfway between the last and the next.
      probe.style.transition = 'none'
      const context = document.createElement('canvas').getContext('2d', { willReadFrequently: true })!
      const lightOf = (name: string) => {
        // The browser resolves the variable, and one painted pixel turns whatever notation the
        // colour has into plain red, green and blue from 0 to 255.
        probe.style.color = `var(${name})`
        context.fillStyle = getComputedStyle(probe).color
        context.fillRect(0, 0, 1, 1)
        const [red = 0, green = 0, blue = 0] = [...context.getImageData(0, 0, 1, 1).data].map(value =>
          value > 10 ? ((value / 255 + 0.055) / 1.055) ** 2.4 : value / 3295,
        )
        // Relative luminance as WCAG defines it, with the 0.05 of its contrast formula already
        // added. White gives 1.05 and black 0.05, a ratio of 21.
        return 0.2126 * red + 0.7152 * green + 0.0722 * blue + 0.05
      }
      return pairs.map(([ink = '', ground = '']) => {
        const [a, b] = [lightOf(ink), lightOf(ground)]
        // Dividing both ways and taking the larger makes it irrelevant whether the words or the
        // ground are lighter.
        return [`${ink} on ${ground}`, Math.max(a / b, b / a)] as const
      })
    }, pairs)
    // Soft, so one theme that fails doesn't hide the others. The list names each pair below 4.5,
    // the WCAG minimum for normal text.
    expect
      .soft(
        contrasts.filter(([, contrast]) => contrast < 4.5),
        theme,
      )
      .toEqual([])
  }
  // what lies over the page and around it goes with it
  for (const [opener, closer] of [
    ['手机号', '关闭'],
    ['清空数据', '取消'],
  ] as const) {
    await row(page, opener).click()
    // The loop ended with 'midnight', and this is its background: rgb(26, 16, 37) is #1a1025, the
    // colour the meta tag must carry below. Another theme at the end of the list would need other
    // values here.
    await expect(page.getByRole('dialog')).toHaveCSS('background-color', 'rgb(26, 16, 37)')
    await confirm(page, closer)
    await expect(page.getByRole('dialog')).toBeHidden()
  }
  await expect(page.locator('meta[name=theme-color]')).toHaveAttribute('content', '#1a1025')
})
