/*
 * Takes buyers from a list of offers to a paid order, once for group buying and once for timed
 * sales. Each buyer has a browser context of their own, signed in and given an address; a page is
 * then led through the choice of a variant, pickup at a shop where wanted, and payment, in that
 * order. The group journey keeps several pages open at once, because what one buyer pays changes
 * what the others see. The sale journey also sets stock in the server's data, which other journeys
 * use too, so it has to fill it up again.
 */
import type { Page } from '@playwright/test'
import { button, card, dialog, expect, shop, signIn, start, test, titles, top } from './fixture'

/** Someone new who can be sent a parcel. */
async function buyerOn(page: Page, address: string) {
  await signIn(page, address)
  const token = await page.evaluate(() => JSON.parse(localStorage.getItem('token') ?? ''))
  // The token lies in localStorage, not in a cookie, so a request made outside the app has to
  // carry it by hand.
  await page.request.post(`${address}/api/member/address/create`, {
    headers: { authorization: `Bearer ${token}` },
    data: {
      name: '小明',
      mobile: '13800000000',
      areaName: '上海市',
      detailAddress: '人民路 1 号',
      defaultStatus: true,
    },
  })
  return page
}
/**
 * A new context shares no storage with the first page, so this buyer has a login of their own.
 */
const otherPhone = async (page: Page, address: string) =>
  buyerOn(await (await page.context().browser()!.newContext()).newPage(), address)

async function choose(page: Page, way: RegExp, action: string) {
  await button(page, way).click()
  await dialog(page).getByRole('button', { name: '墨绿' }).click()
  await dialog(page).getByRole('button', { name: action }).click()
}
async function fetchIt(page: Page) {
  await top(page).getByRole('tab', { name: '到店自提' }).click()
  await button(page, /选择自提门店/).click()
  await top(page).getByRole('article').first().getByRole('button').first().click()
  await top(page).getByRole('textbox', { name: '联系人' }).fill('小明')
  await top(page).getByRole('textbox', { name: '联系电话' }).fill('13800138000')
}
async function order(page: Page) {
  await button(page, '提交订单').click()
  await top(page).getByText('模拟支付').click()
  await button(page, '立即支付').click()
  await expect(top(page).getByText('支付成功')).toBeVisible()
}

test('two buy as a group: the first has her code then, and who is too late is told, and led to a new one', async ({
  page,
  server,
}) => {
  const ann = await buyerOn(page, server.address)
  await start(ann, '/#/pages/activity/groupon/list')
  await card(ann, '双肩包').getByRole('button', { name: '去拼团' }).click()
  await expect(ann).toHaveURL(/goods\/groupon/)
  const goods = ann.url()
  await choose(ann, /立即开团/, '发起2人团')
  await fetchIt(ann)
  await order(ann)
  await start(ann, goods)
  await button(ann, '邀请拼团').click() // her own group isn't offered to her
  await expect(button(ann, '邀请好友来拼团')).toBeVisible()
  const link = ann.url()

  const others = () => otherPhone(page, server.address)
  const [bob, carl, dora, eve] = [await others(), await others(), await others(), await others()]
  // Ann's group of two has one place left, yet all three get as far as the checkout at the group
  // price. None of them has paid, so the place is still open to each.
  for (const each of [bob, carl, dora]) {
    await start(each, link)
    await choose(each, /立即参团/, '参加2人团')
    await expect(top(each).getByText('￥142.00').last()).toBeVisible()
  }
  await start(eve, goods)
  await expect(button(eve, '去参团')).toBeVisible()
  // The late ones are caught at different stages: Carl has an unpaid order, Dora is still at the
  // checkout, and Eve only has the product page open.
  await button(carl, '提交订单').click()
  await expect(top(carl).getByText('剩余支付时间')).toBeVisible()
  await start(ann, '/#/pages/order/list')
  await button(ann, /待提货/).click()
  await expect(top(ann).getByText('自提地址信息')).toBeVisible()
  await expect(top(ann).getByText('核销信息')).toBeHidden()

  await order(bob)
  // Nobody reloads Ann's or Carl's page: both have to learn of Bob's payment by themselves within
  // five seconds.
  await expect(top(ann).getByText('核销信息')).toBeVisible({ timeout: 5000 })
  await expect(button(ann, '申请售后')).toBeVisible()
  await expect(top(carl).getByText('该团已满员，订单已关闭')).toBeVisible({ timeout: 5000 })
  await button(carl, '查看订单').click()
  await expect(top(carl).getByText('该团已满员，订单已关闭')).toBeVisible()
  await button(carl, '我要开团').click()
  await expect(button(carl, /立即开团/)).toBeVisible()
  await button(dora, '提交订单').click()
  await expect(top(dora).getByText('该团已满员')).toBeVisible()
  await button(eve, '去参团').click()
  await expect(top(eve).getByText('抱歉~该团已满员')).toBeVisible()
})

test('whatever the hour, something is on sale for it', async ({ page, server }) => {
  await buyerOn(page, server.address)
  await start(page, '/#/pages/activity/seckill/list')
  await button(page, '马上抢').first().click()
  await button(page, /立即秒杀/).click()
  const popup = dialog(page, '选择规格')
  for (const choice of await popup.getByRole('group').all()) await choice.getByRole('button').first().click()
  await popup.getByRole('button', { name: '增加' }).click()
  await expect(popup.getByRole('button', { name: '增加' })).toBeDisabled() // two to each
  await popup.getByRole('button', { name: '立即秒杀' }).click()
  await order(page)
  await start(page, '/#/pages/activity/seckill/list')
  // Two were just bought, so a count that ended in 0 now ends in 8, as 60 becomes 58.
  await expect(top(page).getByText(/限量 \d*8 件/)).toBeVisible()

  const [name = ''] = await titles(page)
  // The listing is cut into one block for each product, and from the block with this name come the
  // digits after '规格 ': a block with '规格 12' gives '12'. A name that isn't found fails the test
  // here.
  const goods = shop(server.dataDir, 'goods').split('\n商品 ')
  const variants = goods.find(each => each.includes(name))!.match(/(?<=规格 )\d+/g)!
  await card(page, name).getByRole('button', { name: '马上抢' }).click()
  // The stock goes to 0 while the product page is open, so the list has to show fresh numbers when
  // one comes back to it.
  for (const each of variants) shop(server.dataDir, 'stock', each, '0')
  await page.goBack()
  await expect(card(page, name).getByRole('button', { name: '已售罄' })).toBeDisabled()
  for (const each of variants) shop(server.dataDir, 'stock', each, '60') // other journeys buy it
})
