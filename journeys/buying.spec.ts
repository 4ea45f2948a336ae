/*
 * Walks a buyer through the shop, from filling a balance to collecting goods, while shop() acts on
 * the server's side. The helpers work on the page that is open, so their order counts: goods
 * before checkout, an address before delivery, money before payment. One balance runs through it
 * all, from 105 to 55 to 36, so a changed price or fee shifts every later sum.
 */
import type { Page, Route } from '@playwright/test'
import { button, card, dialog, expect, hide, installed, seeToast, shop, signIn, start, test, top } from './fixture'

/** The server does it, and nobody hears of that but the test. */
async function loseAnswer(page: Page, path: string) {
  // Returned while still empty and filled when the request passes, so read payOrderId only after
  // the page has had its reply cut off.
  const lost: { payOrderId?: number } = {}
  const lose = async (route: Route) => {
    // fetch() lets the server finish the work; the abort that follows makes it look like a network
    // failure to the page.
    Object.assign(lost, (await (await route.fetch()).json()).data)
    await route.abort()
  }
  // Call this before the click that sends the request. It catches one request only, so a retry
  // gets through.
  await page.route(`**/api${path}`, lose, { times: 1 })
  return lost
}

const field = (page: Page, name: string) => top(page).getByRole('textbox', { name })

async function writeAddress(page: Page) {
  await field(page, '收货人').fill('小明')
  await field(page, '手机号').fill('13800138000')
  await button(page, '请选择省市区').click()
  // The region dialog is confirmed as it opens, with no region picked by hand.
  await dialog(page, '选择地区').getByRole('button', { name: '确定' }).click()
  await field(page, '详细地址').fill('一号')
  await button(page, '保存').click()
}
async function putIntoCart(page: Page, name: string) {
  await start(page, `/#/pages/goods/list?keyword=${name}`)
  await card(page, name).getByRole('button').first().click()
  await button(page, '加入购物车').click()
  const popup = dialog(page, '选择规格')
  await popup.getByRole('button', { name: '加入购物车' }).click()
  // Once the popup is gone, the caller may open another page without cutting the step short.
  await expect(popup).toBeHidden()
}
async function payFromBalance(page: Page) {
  await button(page, '立即支付').click()
  await dialog(page).getByRole('button', { name: '确定' }).click()
}

test('someone recharges, buys by express and for pick-up, and bad lines cost him nothing', async ({ page, server }) => {
  await signIn(page, server.address)
  await start(page, '/#/pages/pay/recharge')
  await top(page).getByPlaceholder('请输入充值金额').fill('100') // as good as a tap on that package
  await button(page, '确认充值').click()
  await button(page, '立即支付').click()
  await button(page, '查看订单').click()
  // 100 paid and 5 given on top make the 105 seen at the first payment.
  await expect(top(page).getByText('（赠送 5.00 元）')).toBeVisible()

  for (const name of ['桌面小绿植', '木柄小园艺铲']) await putIntoCart(page, name)
  await start(page, '/#/pages/index/cart')
  await button(page, '去结算(2)').click()
  await button(page, /设置收货地址/).click()
  await button(page, '新增收货地址').click()
  await writeAddress(page)
  await button(page, /小明/).click()
  await expect(top(page).getByText('￥49.00').last()).toBeVisible() // 19 and 22, and 8 for the parcel

  // The id of the trowel's variant is read from the shop's listing, as the price command needs it.
  const [, trowel] = shop(server.dataDir, 'goods').match(/木柄小园艺铲.*\s+规格 (\d+)/)!
  shop(server.dataDir, 'price', trowel!, '23')
  // The page still shows the trowel at 22. The order must not go through at a price the buyer has
  // not seen: he is told, and sees 19 + 23 + 8 = 50 before he orders again.
  await button(page, '提交订单').click()
  await seeToast(page, '价格有变化')
  await expect(top(page).getByText('￥50.00').last()).toBeVisible()

  const made = await loseAnswer(page, '/trade/order/create')
  await button(page, '提交订单').click()
  await expect(top(page).getByText('余额: 105.00元')).toBeVisible()
  await expect(page).toHaveURL(new RegExp(`id=${made.payOrderId}$`)) // one order, not a second
  // The payment's answer is lost as well. The balance of 55 further down shows that 50 was taken
  // once.
  await loseAnswer(page, '/pay/order/submit')
  await payFromBalance(page)
  await expect(top(page).getByText('支付成功')).toBeVisible()

  await putIntoCart(page, '桌面小绿植')
  await start(page, '/#/pages/index/cart')
  await button(page, '去结算(1)').click()
  await top(page).getByRole('tab', { name: '到店自提' }).click()
  // phones and Chinese maps differ by half a kilometre: he stands in front of the first store
  await page.context().grantPermissions(['geolocation'])
  for (const [store, latitude, longitude] of [
    ['天河店', 23.1274, 113.3558],
    ['海淀店', 39.9578, 116.2924],
  ] as const) {
    await page.context().setGeolocation({ latitude, longitude })
    // The button asks for a store in the first round and carries the name 天河店 in the second, when
    // another is chosen.
    await button(page, /选择自提门店|天河店/).click()
    await expect(top(page).getByText(/距离0\.[01]/)).toBeVisible()
    // The store he stands at must be the first in the list, so the order follows the distance.
    await top(page).getByRole('article').first().getByRole('button', { name: store }).first().click()
    await expect(button(page, '提交订单')).toBeVisible()
  }
  await field(page, '联系人').fill('小明')
  // A number with country code and spaces, as a phone may fill it in, has to be accepted.
  await field(page, '联系电话').fill('+86 138 0013 8000')
  await button(page, '提交订单').click()
  await expect(top(page).getByText('余额: 55.00元')).toBeVisible()
  await payFromBalance(page)
  await expect(top(page).getByText('支付成功')).toBeVisible()
  await start(page, '/#/pages/pay/recharge')
  // 55 - 19 = 36: picking up costs no parcel fee.
  await expect(top(page).getByText('36.00', { exact: true })).toBeVisible()

  // down in the shopping centre there is no network
  await installed(page)
  await start(page, '/#/pages/order/list')
  await button(page, /待提货/).click()
  const code = top(page).getByText(/^\d{10}$/)
  const told = await code.innerText()
  // The opening hours must be on the page before the network goes, because they are expected again
  // offline.
  await expect(top(page).getByText('每日：')).toBeVisible()
  await hide(page)
  await page.context().setOffline(true)
  await start(page, '/#/pages/order/list')
  await button(page, /待提货/).click()
  await expect(code).toHaveText(told)
  await expect(top(page).getByAltText('核销二维码')).toBeVisible()
  await expect(top(page).getByText('每日：')).toBeVisible()
  // The goods are handed over while the phone is offline, so it still shows the code. Once online,
  // it has to drop the used code without being reloaded.
  shop(server.dataDir, 'hand-over', told)
  await page.context().setOffline(false)
  await expect(code).toBeHidden()
})
