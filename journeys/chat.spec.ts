/*
 * Plays a customer's talk with customer service, with `shop` giving the answers on the server's
 * side and `write` putting an order straight into the database. Between the steps the connection
 * is cut, answers are dropped or an upload fails, and the number of list items shows whether a
 * message was lost or doubled. The later journeys check the mark for unread answers, a draft that
 * survives leaving the page, and the way to the questions and settings without signing in.
 */
import type { Route } from '@playwright/test'
import { button, dialog, expect, seeToast, shop, signIn, start, test, top, write } from './fixture'

test('someone shows customer service an order and a picture, and finds the answer after a tunnel', async ({
  page,
  server,
}) => {
  const { userId } = await signIn(page, server.address)
  // The row's id comes back from `write` and ties the item below to this order. The pick-up code
  // is a striking value so that it can be searched for in what is sent.
  const order = write(
    server.dataDir,
    "INSERT INTO 'order' (owner, no, payPrice, pickUpVerifyCode, isHidden) VALUES (?, 'D1', 3900, '1234567890', 0)",
    userId,
  )
  const item = "INSERT INTO orderItem (owner, orderId, spuName, count) VALUES (?, ?, '马克杯', 1)"
  write(server.dataDir, item, userId, order)

  await start(page, '/#/pages/chat/index')
  await expect(top(page).getByText('还没有消息')).toBeVisible()
  await expect(top(page).getByText('连接客服成功')).toBeVisible()
  const messages = top(page).getByRole('listitem')

  await button(page, '更多').click()
  await dialog(page).getByRole('button', { name: '订单', exact: true }).click()
  const sent = page.waitForRequest('**/kefu-message/send')
  await dialog(page, '我的订单')
    .getByRole('button', { name: /D1.*马克杯/ })
    .click()
  // Whoever holds the code could collect the goods, so it must not travel along with the order's
  // card.
  expect((await sent).postData()).not.toContain('1234567890')
  await expect(messages.getByRole('button', { name: /D1.*39\.00/ })).toBeVisible()

  await button(page, '更多').click()
  const chooser = page.waitForEvent('filechooser')
  await dialog(page).getByRole('button', { name: '图片', exact: true }).click()
  await (await chooser).setFiles('app/public/icons/app-180.png')
  await expect(button(page, '查看大图')).toBeVisible()
  await expect(dialog(page)).toBeHidden()

  // the answer to this one gets lost: the app finds out that it arrived
  const field = top(page).getByPlaceholder('请输入你要咨询的问题')
  // `route.fetch` lets the server handle the message, then `abort` shows the page a network error.
  // The message has thus arrived although the app is told that it failed.
  const loseAnswer = async (route: Route) => {
    await route.fetch()
    await route.abort()
  }
  // With `times: 1` a further attempt gets through, which would show up as a doubled message if it
  // were stored again.
  await page.route('**/kefu-message/send', loseAnswer, { times: 1 })
  await field.fill('<b>在吗')
  await button(page, '发送').click()
  await expect(field).toHaveValue('')
  // Order, picture and text make three. The text appears with its `<b>`, so it is shown literally
  // and not read as markup.
  await expect(messages).toHaveCount(3)
  await expect(messages.last()).toHaveText('<b>在吗')

  await page.context().setOffline(true)
  // The answer is given after the app has noticed the break, so it can't arrive over the old
  // connection and has to be fetched on return.
  await expect(top(page).getByText('会话重连中')).toBeVisible()
  expect(shop(server.dataDir, 'chat', String(userId))).toContain('<b>在吗')
  shop(server.dataDir, 'answer', String(userId), '在的')
  await page.context().setOffline(false)
  await expect(messages.filter({ hasText: '在的' })).toHaveCount(1)
  shop(server.dataDir, 'answer', String(userId), '请讲')
  await expect(messages.last()).toHaveText('请讲')
  // Three of his own and two answers: neither the reconnection nor the fetching may repeat one.
  await expect(messages).toHaveCount(5)

  // the same word once more is another message
  await page.route('**/kefu-message/send', loseAnswer, { times: 1 })
  await field.fill('好的')
  await button(page, '发送').click()
  await expect(messages).toHaveCount(6)
  // The field has to be empty before it is filled again, or a late clearing could wipe the second
  // word.
  await expect(field).toHaveValue('')
  await field.fill('好的')
  await button(page, '发送').click()
  await expect(messages).toHaveCount(7)
})

test('an answer is noticed until it was read, and nothing that was begun gets lost', async ({ page, server }) => {
  const { userId } = await signIn(page, server.address)
  const field = top(page).getByPlaceholder('请输入你要咨询的问题')
  const mark = dialog(page).getByRole('img', { name: '有新回复' })
  const openMenu = () => button(page, '快捷菜单').click()
  await start(page, '/#/pages/chat/index')
  await field.fill('在吗')
  await button(page, '发送').click()
  await expect(top(page).getByRole('listitem')).toHaveCount(1)
  await field.fill('我想问')

  await start(page, '/#/pages/goods/list')
  await openMenu()
  // Checked before there is an answer, so that the mark seen afterwards must come from it, with
  // the menu still open.
  await expect(mark).toBeHidden()
  shop(server.dataDir, 'answer', String(userId), '在的')
  await expect(mark).toBeVisible()
  await dialog(page).getByRole('button', { name: /客服/ }).click()
  // The draft was typed before leaving for the goods list and was not sent.
  await expect(field).toHaveValue('我想问')
  await expect(top(page).getByText('在的')).toBeVisible()
  await field.fill('')

  await page.route('**/infra/file/upload', route => route.abort())
  await button(page, '更多').click()
  const chooser = page.waitForEvent('filechooser')
  await dialog(page).getByRole('button', { name: '图片', exact: true }).click()
  await (await chooser).setFiles('app/public/icons/app-180.png')
  await seeToast(page, '图片没有发出去')

  await start(page, '/#/pages/notification/index')
  await expect(button(page, /客服回复了你/)).toBeVisible()
  // The entry above is awaited first: on a page that is still loading, a hidden mark would prove
  // nothing.
  await expect(top(page).getByRole('img', { name: '未读' })).toBeHidden()
})

test('the questions stand in the shop’s menu, and the way back leads there', async ({ page }) => {
  await page.goto('/#/pages/index/page?id=1')
  await button(page, /常见问题/).click()
  await expect(top(page).getByRole('heading', { name: '怎样联系客服？' })).toBeVisible()
  await page.goBack()
  await button(page, /系统设置/).click()
  await expect(top(page).getByText('当前版本')).toBeVisible()
  await expect(button(page, '退出登录')).toBeHidden()
})
