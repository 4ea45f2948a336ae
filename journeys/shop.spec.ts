/*
 * Walks through the shop as a guest and as a signed-in user, and checks that its pages tell the
 * present state. The first test carries favourites and cart over to a second browser context with
 * the same account, changes them there and goes back to see the list follow. The other two replace
 * or cut the answers under `/api/product/` and need no account: a failed request must not look
 * like an empty shop, and a page returned to must ask again.
 */
import { button, dialog, expect, seeToast, signIn, start, test, top } from './fixture'

test('someone finds a cup, keeps it, and has two variants in the cart on each device', async ({
  page,
  browser,
  server,
}) => {
  const { mobile } = await signIn(page, server.address)
  await start(page, '/#/pages/index/apps')
  await button(page, '商城').click()
  await button(page, /搜索商品/).click()
  await top(page).getByRole('searchbox').fill('杯')
  await top(page).getByRole('searchbox').press('Enter')
  await button(page, /马克杯/).click()
  await button(page, /收藏/).click()
  await seeToast(page, '收藏成功')

  for (const color of ['米白', '陶土']) {
    await button(page, '加入购物车').click()
    const popup = dialog(page, '选择规格')
    await popup.getByRole('button', { name: color }).click()
    const size = popup.getByRole('button', { name: '350 毫升' })
    // The size may be chosen already, and one more click could take the choice back, so its
    // pressed state is read first.
    if ((await size.getAttribute('aria-pressed')) !== 'true') await size.click()
    await popup.getByRole('button', { name: '加入购物车' }).click()
    await expect(popup).toBeHidden()
  }

  const other = await browser.newPage()
  await signIn(other, server.address, mobile)
  await start(other, `${server.address}/#/pages/index/cart`)
  await expect(top(other).getByText('￥62.40')).toBeVisible()
  await button(other, '减少').first().click()
  // One less of the first variant takes its line out of the cart, and the other variant stays.
  await expect(top(other).getByRole('article')).toHaveCount(1)
  for (const list of ['goods-log', 'goods-collect']) {
    await start(other, `${server.address}/#/pages/user/${list}`)
    await expect(button(other, /马克杯/)).toBeVisible()
  }
  await button(other, /马克杯/).click()
  await top(other).getByRole('button', { name: /收藏/, pressed: true }).click()
  await top(other).getByRole('button', { name: /收藏/, pressed: false }).waitFor()
  await other.goBack()
  await expect(top(other).getByText('暂无收藏')).toBeVisible()
  await other.close()
})

test('without a network no page says that the shop is empty, and what failed is asked for again', async ({ page }) => {
  await page.route('**/api/product/**', route => route.abort())
  await page.goto('/#/pages/goods/list')
  await expect(top(page).getByText('加载失败')).toBeVisible()
  await expect(top(page).getByText('暂无商品')).toBeHidden()
  await page.unroute('**/api/product/**')
  await button(page, '重试').click()
  // Each load brings six goods: 6 after the retry, 12 after one more.
  await expect(top(page).getByRole('article')).toHaveCount(6)
  await button(page, '加载更多').click()
  await expect(top(page).getByRole('article')).toHaveCount(12)
})

test('whoever comes back to a goods page sees it as it is now', async ({ page }) => {
  await page.goto('/#/pages/goods/list?keyword=台灯')
  await top(page).getByRole('article').getByRole('button').first().click()
  await expect(button(page, '立即购买')).toBeVisible()
  await button(page, /商城/).click()
  await expect(button(page, /搜索商品/)).toBeVisible()
  // A successful answer without any goods in it, which is not the same as a failed request.
  const gone = { code: 0, msg: '', data: null }
  await page.route('**/product/spu/get-detail*', route => route.fulfill({ json: gone }))
  await page.goBack()
  await expect(top(page).getByText('商品不存在或已下架')).toBeVisible()
})
