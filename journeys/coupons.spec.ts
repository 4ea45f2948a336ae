/*
 * Takes points and a coupon from sign-in to an order and, once that is cancelled, back to the
 * account. The journeys after it look at the edges: a sign-in whose answer is lost, pages whose
 * calls fail, and a visitor without an account. Faults are made with `page.route`, while `write`
 * shifts stored rows so that a day passes at once. Where a text must be absent, a visible one is
 * awaited first, since a page that is still loading would show neither.
 */
import type { Route } from '@playwright/test'
import { button, card, dialog, expect, signIn, start, test, top, write } from './fixture'

test('someone signs in for points, takes a coupon, spends both, and has them back when he cancels', async ({
  page,
  server,
}) => {
  await signIn(page, server.address)
  await start(page, '/#/pages/index/page?id=1')
  await button(page, /签到$/).click()
  await button(page, '签到').click()
  await dialog(page, '签到成功').getByRole('button', { name: '确认' }).click()
  await expect(button(page, '已签到')).toBeDisabled()

  await start(page, '/#/pages/coupon/list')
  await card(page, '见面礼').getByRole('button', { name: '立即领取' }).click()
  await top(page).getByRole('tab', { name: '已领取' }).click() // at once
  await expect(card(page, '见面礼').getByRole('button', { name: '立即使用' })).toBeVisible()
  // One article means that the tab has really changed to his own coupons and no longer shows the
  // whole offer.
  await expect(top(page).getByRole('article')).toHaveCount(1)

  await start(page, '/#/pages/goods/list?keyword=钢笔')
  await card(page, '钢笔').getByRole('button').first().click()
  await button(page, /满99元减10元/).click()
  await dialog(page, '优惠')
    .getByRole('button', { name: /满99元减10元/ })
    .click()
  await expect(top(page).getByRole('article')).toHaveCount(5)
  await card(page, '钢笔').getByRole('button').first().click()
  await button(page, '立即购买').click()
  const popup = dialog(page, '选择规格')
  // Runs twice to raise the count from 1 to 3; the values name the count after each tap. Three
  // pens at 49 make the 147 from which the deductions below are taken, and so pass the 99 that the
  // offer asks for.
  for (const _ of [2, 3]) await popup.getByRole('button', { name: '增加' }).click()
  await popup.getByRole('button', { name: '立即购买' }).click()

  // Collecting the goods needs no delivery address, and this account was given none.
  await top(page).getByRole('tab', { name: '到店自提' }).click()
  await button(page, /张可用/).click()
  await dialog(page, '选择优惠券')
    .getByRole('button', { name: /见面礼/ })
    .click()
  await top(page).getByLabel('用积分抵扣').click()
  await expect(top(page).getByText('￥131.90').last()).toBeVisible() // 147, less 10, 5 and 0.10
  await button(page, /选择自提门店/).click()
  await top(page).getByRole('article').first().getByRole('button').first().click()
  await top(page).getByRole('textbox', { name: '联系人' }).fill('小明')
  await top(page).getByRole('textbox', { name: '联系电话' }).fill('13800138000')
  await button(page, '提交订单').click()
  // The order is left unpaid here, which lets him cancel it further down.
  await expect(button(page, '立即支付')).toBeVisible()

  await start(page, '/#/pages/user/wallet/score')
  await expect(top(page).getByText('订单抵扣', { exact: true })).toBeVisible()
  await start(page, '/#/pages/order/list')
  await button(page, '取消订单').click()
  await dialog(page).getByRole('button', { name: '确定' }).click()
  // Awaited so that the cancellation is through before the points and the coupon are looked up.
  await expect(button(page, '取消订单')).toBeHidden()
  await start(page, '/#/pages/user/wallet/score')
  await expect(top(page).getByText('退回订单抵扣')).toBeVisible()
  await start(page, '/#/pages/coupon/list?type=geted')
  await expect(card(page, '见面礼')).toBeVisible()
})

test('a sign-in whose answer got lost doesn’t count for the next day', async ({ page, server }) => {
  const { userId } = await signIn(page, server.address)
  await start(page, '/#/pages/app/sign')
  // The server records the sign-in, but the page gets a network error in place of the answer.
  const lose = async (route: Route) => {
    await route.fetch()
    await route.abort()
  }
  await page.route('**/api/member/sign-in/record/create', lose, { times: 1 })
  await button(page, '签到').click()
  // The app has to find out that the lost call succeeded, or the button would still invite him to
  // sign in.
  await expect(button(page, '已签到')).toBeDisabled()

  // Ages the sign-in by a day along with its points, so that today is open again. The next tap
  // must be a sign-in of its own and make 2 days in a row, not be settled with what was left of
  // the lost one.
  write(server.dataDir, `UPDATE signIn SET date = date(date, '-1 day') WHERE owner = ${userId}`)
  write(server.dataDir, `UPDATE point SET event = 'yesterday' WHERE owner = ${userId}`)
  await start(page, '/#/pages/app/sign')
  await button(page, '签到').click()
  await expect(dialog(page, '签到成功')).toContainText('已连续打卡 2 天')
})

test('nothing is said to be empty or over without the shop’s word', async ({ page, server }) => {
  await signIn(page, server.address)
  // Fails the calls for offers, sign-in, points and payments; other calls, such as those for the
  // account itself, still get through.
  await page.route(/\/api\/(promotion|member\/(sign-in|point)|pay)\//, route => route.abort())
  const pages = ['coupon/list', 'coupon/detail?id=1', 'activity/index?activityId=1', 'app/sign', 'user/wallet/money']
  // The points page comes last because the retry below is tried on the page where the loop ends.
  for (const each of [...pages, 'user/wallet/score']) {
    await start(page, `/#/pages/${each}`)
    await expect(top(page).getByText('加载失败'), each).toBeVisible()
    await expect(top(page).getByText(/暂无|不存在|还未开始|￥0\.00/), each).toBeHidden()
  }
  await page.unrouteAll()
  await button(page, '重试').click()
  // The same words were forbidden above: they may appear once the server has really answered with
  // an empty list.
  await expect(top(page).getByText('暂无数据')).toBeVisible()
})

test('whoever looks around without an account sees what he could take', async ({ page }) => {
  await page.goto('/#/pages/coupon/list')
  await card(page, '全场八五折').getByRole('button').first().click()
  await expect(button(page, '立即领取')).toHaveCount(1) // the list, with one for each coupon, may still show
  await expect(button(page, '立即领取')).toBeEnabled()
  await page.goBack()
  // His own coupons need an account, so this tab leads to the login, whereas the offer and its
  // details were open to him.
  await top(page).getByRole('tab', { name: '已领取' }).click()
  await expect(page).toHaveURL(/auth\/login$/)
})
