/*
 * Follows orders from both sides: a buyer taps through the app, while the shop answers through
 * commands on the server's data directory. buyerOn signs in first, because its requests need the
 * token that signing in leaves in the page, and then stores the address that orders go to. An
 * order is placed on screen or through buys, askBack turns one of its lines into a request, and
 * the number it reads off the screen is what the shop's next command needs. In between, the open
 * page is expected to show what the shop has done.
 */
import type { Page } from '@playwright/test'
import { button, card, dialog, expect, seeToast, shop, signIn, start, test, top, write } from './fixture'

/** What somebody asks the shop for, as his app does. */
async function buyerOn(page: Page, address: string) {
  const { userId } = await signIn(page, address)
  const token = await page.evaluate(() => JSON.parse(localStorage.getItem('token') ?? ''))
  let writes = 0
  const ask = async (method: string, path: string, data?: object) => {
    // The counter gives every request of this buyer a change-id of its own: change_1 is the
    // address, the next one change_2. With the same id two writes could pass for one.
    const headers = { authorization: `Bearer ${token}`, 'change-id': `change_${++writes}` }
    return (await (await page.request.fetch(`${address}/api${path}`, { method, headers, data })).json()).data
  }
  const to = {
    name: '小明',
    mobile: '13800000000',
    areaId: 310101,
    areaName: '上海市',
    detailAddress: '人民路 1 号',
    defaultStatus: true,
  }
  const addressId = await ask('POST', '/member/address/create', to)
  return {
    userId,
    /** Paid, by express; answers its number. */
    async buys(...names: string[]) {
      // Goods are found by a part of their name among the first hundred; a name that isn't there
      // makes the destructuring below throw.
      const { list } = await ask('GET', '/product/spu/page?pageNo=1&pageSize=100')
      const items = names.map(name => {
        const { skus } = list.find((spu: { name: string }) => spu.name.includes(name))
        return { skuId: skus[0].id, count: 1 }
      })
      const order = { items, deliveryType: 1, addressId }
      // Two ids come back: the payment is submitted with payOrderId, while the order's detail,
      // which has the readable number, is asked for with id.
      const { id, payOrderId } = await ask('POST', '/trade/order/create', order)
      await ask('POST', '/pay/order/submit', { id: payOrderId, channelCode: 'mock' })
      return (await ask('GET', `/trade/order/get-detail?id=${id}`)).no as string
    },
  }
}

/** For a line of the order on screen; answers the request's number. */
async function askBack(page: Page, way: string, reason: string) {
  // An order of several lines has several such buttons; the last one is taken, so the line before
  // it stays with the buyer.
  await button(page, '申请售后').last().click()
  await button(page, way).click()
  await button(page, /请选择申请原因/).click()
  await dialog(page).getByRole('button', { name: reason }).click()
  await button(page, '提交').click()
  const request = await button(page, /服务单号.*申请中/).innerText()
  // The letter S and the digits after it, S12 for instance, without the words around them. Without
  // a match the answer is empty.
  return request.match(/S\d+/)?.[0] ?? ''
}

test('who has too few points hears of it before he orders, and what they paid for comes back as points', async ({
  page,
  server,
}) => {
  const { userId } = await buyerOn(page, server.address)
  await start(page, '/#/pages/activity/point/list')
  await card(page, '桌面小绿植').click()
  await expect(button(page, /积分不足/)).toBeVisible()
  // Kept because the points are written straight into the database: the page is started again to
  // learn of them.
  const goods = page.url()
  // Sixty points are exactly the price, so one exchange uses them up.
  const book = "INSERT INTO point (owner, amount, title, event, countsFrom) VALUES (?, 60, '活动', 'gift', 0)"
  write(server.dataDir, book, userId)
  await start(page, goods)
  await button(page, /立即兑换/).click()
  await dialog(page).getByRole('button', { name: '立即兑换' }).click()
  await expect(top(page).getByText('小明')).toBeVisible()
  const order = page.url()
  await button(page, '提交订单').click()
  await expect(top(page).getByText('待发货')).toBeVisible()
  // The order form is opened again with nothing left to pay with. It has to name the missing
  // points and not show a failed load.
  await start(page, order)
  await expect(top(page).getByText('积分不足，需要 60 积分')).toBeVisible()
  await expect(top(page).getByText('加载失败')).toBeHidden()

  await start(page, '/#/pages/order/list')
  await button(page, /待发货/).click()
  const afterSale = await askBack(page, '仅退款', '不想要了')
  await expect(button(page, /桌面小绿植.*60 积分/)).toBeVisible()
  shop(server.dataDir, 'agree', afterSale)
  await button(page, /积分已退回/).click()
  await expect(top(page).getByText('退款总额 60 积分')).toBeVisible()
})

test('someone follows his parcel, keeps one thing and says so, and sends the other back', async ({ page, server }) => {
  const no = await (await buyerOn(page, server.address)).buys('随行杯', '钢笔')
  await start(page, '/#/pages/order/list')
  await expect(button(page, new RegExp(`${no}.*待发货`))).toBeVisible()

  // the list is open while the shop works
  shop(server.dataDir, 'ship', no, '顺丰', 'SF1')
  shop(server.dataDir, 'track', no, '快递员 13912345678 正在派送')
  await button(page, '查看物流').click()
  await expect(button(page, '拨打 13912345678')).toBeVisible()
  await page.goBack()
  await button(page, '确认收货').click()
  await dialog(page).getByRole('button', { name: '确定' }).click()
  await button(page, new RegExp(`${no}.*待评价`)).click()

  const afterSale = await askBack(page, '退款退货', '质量问题')
  // The address for returns is set before the shop agrees, and the request shows it as soon as it
  // waits for the parcel.
  shop(server.dataDir, 'returns-to', '小王', '上海市三号')
  shop(server.dataDir, 'agree', afterSale)
  await button(page, /服务单号.*待寄回/).click()
  await expect(top(page).getByText('小王 上海市三号')).toBeVisible()
  await button(page, '填写退货').click()
  await top(page).getByPlaceholder('请填写物流单号').fill('ZT1')
  await button(page, '提交').click()
  await expect(top(page).getByText('商品已寄出，等待商家收货')).toBeVisible()
  // The request stays open on screen; the refund has to appear there without a reload.
  shop(server.dataDir, 'restock', afterSale)
  await expect(top(page).getByText('款项已退回')).toBeVisible()

  await start(page, '/#/pages/order/list?type=4')
  await button(page, '评价').click()
  await expect(button(page, /添加图片/)).toHaveCount(1) // what came back needs no comment
  await top(page)
    .getByPlaceholder(/宝贝满足你的期待/)
    .fill('保温很好')
  // Waiting begins before the tap that opens the chooser, or the event could be missed.
  const choosing = page.waitForEvent('filechooser')
  await button(page, /添加图片/).click()
  await (await choosing).setFiles('app/public/static/img/shop/order/no_pay.png')
  await button(page, '查看图片1').waitFor()
  // the answer gets lost
  await page.route('**/create-item-comment', async route => {
    // The server takes the comment, then the connection breaks. The route stays in place, so a
    // repeated request meets the same end, and still the buyer must read that it worked.
    await route.fetch()
    await route.abort()
  })
  await button(page, '发布').click()
  await seeToast(page, '评价成功')
  await expect(top(page).getByText('没有找到相关订单')).toBeVisible()
})
