/*
 * Walks through the cart, checkout, address, group offer, category search and map pages as a
 * customer would. Journeys that need a filled cart or a saved address begin with `shopper`, which
 * signs in through the page and then creates both over the API with that session's token. `shop`
 * changes stock, prices or listings in the server's data directory, behind the app's back, and the
 * assertions check what the pages make of it.
 */
import type { Page } from '@playwright/test'
import { button, card, dialog, expect, seeToast, shop, signIn, start, test, top } from './fixture'

/** Someone new with goods in his cart, the last one on top, and an address that parcels reach. */
async function shopper(page: Page, address: string, wanted: Record<string, number> = {}) {
  const { mobile } = await signIn(page, address)
  const token = await page.evaluate(() => JSON.parse(localStorage.getItem('token') ?? ''))
  // `page.request` shares cookies with the browser but doesn't read local storage, so the token
  // has to be passed by hand.
  const headers = { authorization: `Bearer ${token}` }
  const post = async (path: string, data: object) =>
    (await (await page.request.post(`${address}/api${path}`, { headers, data })).json()).data
  const skus: number[] = []
  // Entries come in the order they are written in `wanted`, so `skus` has that order too:
  // `skus[1]` belongs to the second goods.
  for (const [keyword, count] of Object.entries(wanted)) {
    const goods = await page.request.get(`${address}/api/product/spu/page`, { params: { keyword } })
    // The first hit and its first variant are taken, so a keyword has to be specific enough to
    // bring the intended goods to the front.
    const skuId: number = (await goods.json()).data.list[0].skus[0].id
    await post('/trade/cart/add', { skuId, count })
    skus.push(skuId)
  }
  const region = { areaId: 330106, areaName: '浙江省 杭州市 西湖区' }
  // As the default address it is there at checkout, where the first journey submits its order
  // without choosing one.
  const addressId: number = await post('/member/address/create', {
    ...{ ...region, name: '小明', mobile: '13800000000', detailAddress: '文三路 1 号', defaultStatus: true },
  })
  return { mobile, skus, addressId }
}
const count = (page: Page, name: string) => card(page, name).getByRole('textbox')
const tick = (page: Page, name: string) => card(page, name).getByRole('button', { name: `选择${name}` })

test('one thing is taken out of the cart, the rest is bought, and the other phone follows', async ({
  page,
  browser,
  server,
}) => {
  // no other journey buys the cutlery, which is sold out afterwards
  const wanted = { 手作汤碗: 1, 不锈钢餐具组: 2, 原木铅笔十二支: 3 }
  const { mobile, skus } = await shopper(page, server.address, wanted)
  const other = await browser.newPage()
  await signIn(other, server.address, mobile)
  for (const each of [page, other]) await start(each, `${server.address}/#/pages/index/cart`)
  // Listening starts before the click, or a fast answer could be missed. Awaiting it makes sure
  // that the server knows the changed choice before the page is reloaded.
  const isTaken = page.waitForResponse(/cart\/update-selected/)
  await tick(page, '手作汤碗').click()
  await isTaken

  shop(server.dataDir, 'stock', String(skus[1]), '0')
  await page.reload()
  await expect(card(page, '不锈钢餐具组')).toContainText('该商品无库存')
  await button(page, '编辑').click()
  // What is ticked for buying must not be ticked for deletion: the pencils are still chosen for
  // checkout here, yet editing starts with nothing pressed.
  await expect(top(page).getByRole('button', { pressed: true })).toHaveCount(0)
  await tick(page, '不锈钢餐具组').click()
  await button(page, '删除(1)').click()
  // The second phone isn't reloaded, so it has to learn of the deletion by itself: three goods
  // become two on both.
  for (const each of [page, other]) await expect(top(each).getByRole('article')).toHaveCount(2)
  await card(page, '手作汤碗').getByRole('button').last().click() // ticks it, too
  await button(page, '删除(1)').waitFor()
  await page.goBack()
  await page.goForward()
  await expect(button(page, '编辑')).toBeVisible()
  // Leaving the page ends editing. The bowl, ticked a moment ago for deletion, is back to what was
  // chosen for buying, which is unticked.
  await expect(tick(page, '手作汤碗')).toHaveAttribute('aria-pressed', 'false')

  // The number counts kinds of goods, not pieces: three packs of pencils make 1.
  await button(page, '去结算(1)').click()
  await button(page, '提交订单').click()
  await expect(top(page).getByText('模拟支付')).toBeVisible()
  await expect(card(other, '手作汤碗')).toBeVisible()
  await expect(card(other, '原木铅笔')).toHaveCount(0)
  await other.close()
})

test('on a slow line each quick tap on “−” counts, none hits the next goods, and the first on “去结算” works', async ({
  page,
  server,
}) => {
  await shopper(page, server.address, { 入门练字钢笔: 3, 双层玻璃随行杯: 8 })
  await page.route('**/api/trade/cart/**', async route => {
    // Taps come much faster than these answers, so several are made while an earlier change is
    // still under way.
    await new Promise(done => setTimeout(done, 300))
    await route.continue()
  })
  await start(page, '/#/pages/index/cart')
  // The position is measured once and kept. When the cup's card disappears, later taps land on
  // whatever has moved up to that spot, as a finger's would.
  const { x, y } = (await card(page, '随行杯').getByRole('button', { name: '减少' }).boundingBox())!
  const tapQuickly = async (times: number) => {
    for (let i = 0; i < times; i++) await page.mouse.click(x + 10, y + 10)
  }
  // Waits for the call that carries the final count, 8 less 5 taps; calls with counts in between
  // don't match. Requests without a body give null, hence the `?.`.
  const told = page.waitForResponse(reply => reply.request().postDataJSON()?.count === 3)
  await tapQuickly(5)
  await expect(count(page, '随行杯')).toHaveValue('3')
  await told
  // After a reload the count comes from the server, so it shows that 3 was stored and not just
  // displayed.
  await page.reload()
  await expect(count(page, '随行杯')).toHaveValue('3')
  // Three taps use up the remaining 3 cups and remove the card. The other three must not lower the
  // pen's count, which stays at 3.
  await tapQuickly(6)
  await expect(card(page, '随行杯')).toHaveCount(0)
  await expect(count(page, '钢笔')).toHaveValue('3')

  await count(page, '钢笔').fill('5')
  // Clicked while the new count may still be on the slow line; this first click must lead to a
  // checkout that already has 5.
  await button(page, '去结算(1)').click()
  await expect(top(page).getByText('×5')).toBeVisible()
})

test('what the shop takes off while the cart is open says so when it is to be bought', async ({ page, server }) => {
  await shopper(page, server.address, { 桌面周历: 1 })
  await start(page, '/#/pages/index/cart')
  await button(page, '去结算(1)').waitFor()
  const [, calendar] = shop(server.dataDir, 'goods').match(/商品 (\d+) 桌面周历/)!
  shop(server.dataDir, 'off', calendar!)
  // The open cart still offers the calendar as it was when loaded, so the refusal has to come from
  // the shop at this click.
  await button(page, '去结算(1)').click()
  await expect(card(page, '桌面周历')).toContainText('该商品已下架')
  shop(server.dataDir, 'on', calendar!) // other journeys look for it
})

test('an address keeps its region, and a number is taken however it is written', async ({ page, server }) => {
  const { addressId } = await shopper(page, server.address)
  await start(page, `/#/pages/user/address/edit?id=${addressId}`)
  const mobile = top(page).getByRole('textbox', { name: '手机号' })
  await button(page, '浙江省 杭州市 西湖区').click()
  // Confirmed without turning a wheel: the dialog has to open on the saved region, or this would
  // replace it with another one.
  await dialog(page, '选择地区').getByRole('button', { name: '确定' }).click()
  await mobile.fill('')
  // Typed key by key, so that the field's handling runs on each unfinished number; the prefix and
  // the spaces must be gone in the list.
  await mobile.pressSequentially('+86 138 0000 0001')
  await button(page, '保存').click()
  await expect(page).not.toHaveURL(/address\/edit/)
  await start(page, '/#/pages/user/address/list')
  await expect(top(page).getByText('13800000001')).toBeVisible()
  await expect(top(page).getByText('浙江省 杭州市 西湖区 文三路 1 号')).toBeVisible()
})

test('an offer says what its goods cost alone now, and can be shared', async ({ page, server }) => {
  // `.*` stays within the line of the bag, while `\s+` may cross a line break to reach the
  // variant's number.
  const [, bag] = shop(server.dataDir, 'goods').match(/轻量双肩包.*\s+规格 (\d+)/)!
  shop(server.dataDir, 'price', bag!, '171', '260')
  await start(page, '/#/pages/activity/groupon/list')
  await card(page, '双肩包').getByRole('button', { name: '去拼团' }).click()
  await expect(top(page).getByText('单买价：￥171.00')).toBeVisible()
  await button(page, '快捷菜单').click()
  await dialog(page, '快捷菜单').getByRole('button', { name: '分享' }).click()
  await dialog(page, '分享').getByRole('button', { name: '复制链接' }).click()
  await seeToast(page, '复制成功')
  await button(page, /171\.00.*原价购买/).click()
  await expect(button(page, '加入购物车')).toBeVisible()
  await expect(top(page).getByText('￥171.00')).toBeVisible()
})

test('a search names the category that it is in, and leaves it', async ({ page }) => {
  await page.goto('/#/pages/index/category')
  await button(page, '杯子').click()
  await top(page).getByRole('searchbox').fill('台灯')
  await top(page).getByRole('searchbox').press('Enter')
  await expect(top(page).getByText('暂无商品')).toBeVisible()
  // The lamp isn't among the cups, so the search was empty. Leaving the category must keep the
  // search word, or the lamp wouldn't be what is found.
  await button(page, '离开分类杯子').click()
  await expect(card(page, '台灯')).toBeVisible()
})

test('a place is opened on a map or, where no program takes it, its address is copied', async ({ page, server }) => {
  await signIn(page, server.address)
  await start(page, '/#/pages/user/goods_details_store/index')
  await button(page, '在地图上查看静安店').click()
  await dialog(page).getByRole('button', { name: '复制地址' }).click()
  await seeToast(page, '复制成功')
})
