/*
 * Follows a commission from a shared link to the friend's wallet and back again. Two pages stand
 * for two people: `page` belongs to the one who shares, `other` to the one who registers through
 * the link and buys. Registration goes through the pages, while order, payment and account
 * deletion go through `call`, which uses the token of whichever page it is given. The order of
 * steps matters, since the buyer must be bound to the friend before he orders.
 */
import type { Page } from '@playwright/test'
import { button, dialog, expect, shop, signIn, start, test, top, write } from './fixture'

async function call(page: Page, method: string, path: string, data?: object) {
  const token = await page.evaluate(() => JSON.parse(localStorage.getItem('token') ?? '""'))
  // The id is made of method and path alone, so repeating a call with the same two would send the
  // same id.
  const headers = { authorization: `Bearer ${token}`, 'change-id': `change_${method}${path}` }
  const reply = await page.request.fetch(`/api${path}`, { method, headers, ...(data && { data }) })
  const { code, msg, data: answer } = await reply.json()
  // The server's `msg` becomes the failure text, so a refused call explains itself.
  expect(code, msg).toBe(0)
  return answer
}

test('who buys by a friend’s link brings him commission, which he moves to his balance; a refund takes it back', async ({
  page,
  browser,
  server,
}) => {
  const { userId } = await signIn(page, server.address)
  const store = write(server.dataDir, `INSERT INTO pickUpStore (owner, name) VALUES (0, '一号店')`)
  // no other journey buys it
  const { list } = await call(page, 'GET', '/product/spu/page')
  const shelf = list.find(({ name }: { name: string }) => name.includes('置物架'))
  shop(server.dataDir, 'price', String(shelf.skus[0].id), '5.55')

  // A page from `browser` has a context of its own and so a separate login. The base address is
  // needed for the relative paths here and in `call`.
  const other = await browser.newPage({ baseURL: server.address })
  // The first part of `spm` is the id of the one who shares; the heading is awaited so that the
  // link has been opened before he moves on to register.
  await other.goto(`/#/pages/goods/index?id=${shelf.id}&spm=${userId}.2.${shelf.id}.4.3`)
  await expect(top(other).getByRole('heading', { name: shelf.name })).toBeVisible()
  const bound = other.waitForResponse(/brokerage-user\/bind/)
  await start(other, '/#/pages/auth/login')
  await button(other, '更多登录方式').click()
  await dialog(other).getByRole('button', { name: '注册账号' }).click()
  await top(other).getByLabel('手机号').fill('13900139101')
  await top(other).getByLabel('密码').fill('quiet-water')
  await top(other).getByRole('checkbox').check()
  await button(other, '注册并登录').click()
  await bound // the app begins anew for him: what the answer said is gone

  const receiver = { deliveryType: 2, pickUpStoreId: store, receiverName: '小明', receiverMobile: '13900139101' }
  const items = [{ skuId: shelf.skus[0].id, count: 1 }]
  const order = await call(other, 'POST', '/trade/order/create', { items, ...receiver })
  await start(page, '/#/pages/commission/wallet')
  // The empty wallet is seen before the payment, so the entry that follows must have arrived while
  // the page stood open.
  await expect(top(page).getByText('暂无数据')).toBeVisible()
  await call(other, 'POST', '/pay/order/submit', { id: order.payOrderId, channelCode: 'mock' })
  await expect(top(page).getByText('待结算')).toBeVisible() // the server tells of it

  // Moves the moment from which the commission counts far into the past, so that the wallet lists
  // it as settled without any waiting.
  write(server.dataDir, `UPDATE commission SET countsFrom = 1 WHERE owner = ${userId}`)
  await start(page, '/#/pages/commission/wallet')
  await expect(top(page).getByText('已结算')).toBeVisible()
  await button(page, '转余额').click()
  await dialog(page, '转余额').getByPlaceholder('请输入金额').fill('0.55')
  await dialog(page, '转余额').getByRole('button', { name: '确定' }).click()
  // A double tap on the confirmation must move the money once, which the single 已到账 entry below
  // proves.
  await dialog(page, '提示').getByRole('button', { name: '确定' }).dblclick()
  await expect(top(page).getByText('已到账')).toHaveCount(1)

  await call(other, 'DELETE', '/member/user/delete', { password: 'quiet-water' }) // all that wasn't handed out goes back
  await button(page, '显示金额').click()
  await expect(top(page).getByText('-0.55').first()).toBeVisible()
  await start(page, '/#/pages/commission/order')
  await expect(top(page).getByText('已取消 ( 佣金 0.00 元 )')).toBeVisible()

  shop(server.dataDir, 'resume', '折扣1')
  // `list` was fetched before the discount was resumed and holds the full price in cents. Times
  // 0.008 turns it into yuan with a fifth off: 3900 would give 31.20.
  const { skus } = list.find(({ name }: { name: string }) => name.includes('马克杯'))
  await start(page, '/#/pages/commission/goods')
  const card = top(page)
    .getByRole('button', { name: /马克杯/ })
    .first()
  await expect(card).toContainText(`￥${(skus[0].price * 0.008).toFixed(2)}`) // as in the shop, where a fifth is off
  await other.close()
})
