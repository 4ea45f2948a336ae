// What surrounds a framed page: its bar, the shortcut menu, the share sheet, and pages of the web.
import type { Page } from '@playwright/test'
import { button, expect, signIn, start, test, top, type } from './fixture'

test('the shortcut menu leads into the shop, and the bar back from there', async ({ page, server }) => {
  await signIn(page, server.address) // the cart is somebody's
  await start(page, '/#/pages/sync/test')
  await expect(button(page, '首页')).toBeVisible() // nothing to go back to
  await page.keyboard.press('Tab')
  await expect(page.locator('button:focus')).toHaveCSS('outline-style', 'solid') // seen by who moves by keys
  await button(page, '快捷菜单').click()
  await button(page, '购物车').click()
  await expect(page).toHaveURL(/pages\/index\/cart$/)
  await page.goBack()
  // One step back from the cart must land on the page where the menu was opened, with the menu
  // shut. A history entry left behind by the dialog would cost a second step.
  await expect(page.getByText('测试日志')).toBeVisible()
  await expect(page.getByRole('dialog')).toBeHidden()
  await type(page, '/pages/public/webview?url=ftp://example.com')
  await expect(page.getByText('这个地址不是网页，无法打开')).toBeVisible()
  await button(page, '快捷菜单').click()
  await expect(page.getByRole('dialog')).toBeVisible()
  // With the menu open, going back only closes it and the address stays at the webview page. The
  // next step back leaves that page.
  await page.goBack()
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect(page).toHaveURL(/webview/)
  await page.goBack()
  await expect(page).toHaveURL(/pages\/sync\/test$/)
  await expect(top(page).getByRole('dialog')).toBeHidden()
})

/** What pages that share do, or a server's settings: sets a value in a store. */
const set = (page: Page, path: string, value: unknown) =>
  page.evaluate(
    ([path, value]) => {
      type State = Record<string, unknown>
      // This function runs in the browser and sees nothing of the test but its argument. Vue hangs
      // the running app on its root element, and through that Pinia's state can be reached.
      const root = document.querySelector('#app') as unknown as {
        __vue_app__: { config: { globalProperties: { $pinia: { state: { value: State } } } } }
      }
      // 'app.platform.share.methods' walks app, platform and share, then assigns to methods;
      // 'modal.share' walks modal alone. Whatever lies on the way must exist already, or the walk
      // throws.
      const names = path.split('.')
      const last = names.pop() ?? ''
      const stores = root.__vue_app__.config.globalProperties.$pinia.state.value
      names.reduce((state, name) => state[name] as State, stores)[last] = value
    },
    [path, value] as const,
  )

test('the share sheet copies a link that opens the app, and makes a poster to keep', async ({ page, context }) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write'])
  await page.goto('/#/pages/sync/test')
  await expect(page.getByText('测试日志')).toBeVisible()
  const sheet = page.getByRole('dialog', { name: '分享', exact: true })

  await set(page, 'modal.share', true)
  await expect(sheet.getByRole('button')).toHaveText(['微信好友', '复制链接', '取消'])
  await sheet.getByRole('button', { name: '复制链接' }).click()
  await expect(sheet).toBeHidden()
  // Reading needs the permission granted at the top. The link is kept for the last step, which
  // opens it.
  const link = await page.evaluate(() => navigator.clipboard.readText())

  await set(page, 'app.platform.share.methods', ['poster'])
  await set(page, 'user.isLogin', true)
  await set(page, 'modal.share', true)
  await sheet.getByRole('button', { name: '生成海报' }).click()
  await expect(page.getByRole('img', { name: '分享海报' })).toBeVisible()
  // The wait starts before the click, since a download that began earlier would be missed.
  const saved = page.waitForEvent('download')
  await page.getByRole('button', { name: '保存图片' }).click()
  expect((await saved).suggestedFilename()).toMatch(/\.png$/)

  await start(page, link)
  await expect(page).toHaveURL(/pages\/auth\/login$/)
})

test('a page of the web runs, but reads nothing that the app has stored', async ({ page, server }) => {
  // the worst case: it comes from the app's own address
  await page.route('**/stranger', route =>
    route.fulfill({
      contentType: 'text/html',
      body: `<h1></h1><script>
        const tell = text => { document.querySelector('h1').textContent = text }
        try { tell(parent.localStorage.length) } catch { tell('refused') }
      </script>`,
    }),
  )
  await page.goto(`/#/pages/public/webview?url=${encodeURIComponent(`${server.address}/stranger`)}`)
  // The heading starts empty, so its text also proves that the script ran. A number here would
  // mean that the frame had read the app's storage; 'refused' means that reaching into the parent
  // threw.
  await expect(page.frameLocator('iframe').getByRole('heading')).toHaveText('refused')
})
