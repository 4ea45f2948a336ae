// What is written elsewhere comes by itself.
import type { Page } from '@playwright/test'
import { button, card, expect, signIn, test, titles, type } from './fixture'

/** One more phone of the same user. */
async function otherPhone(page: Page, address: string, mobile: string) {
  // A context of its own shares no storage with the first, so a memo can only get here by way of
  // the server.
  const other = await page.context().browser()!.newContext()
  const otherPage = await other.newPage()
  await signIn(otherPage, address, mobile)
  return otherPage
}
async function writeMemo(page: Page, title: string) {
  await type(page, '/pages/memo/list')
  await button(page, '新建备忘录').click()
  await page.getByPlaceholder('标题').fill(title)
  await button(page, '完成').click()
  await expect(card(page, title)).toBeVisible()
}

test('what is written on one phone is on the other within seconds', async ({ page, server }) => {
  const { mobile } = await signIn(page, server.address)
  const other = await otherPhone(page, server.address, mobile)
  for (const each of [page, other]) await type(each, '/pages/memo/list')
  // The other list must be open before anything is written, or it might simply load the memo on
  // opening.
  await expect(button(other, '新建备忘录')).toBeVisible()

  await writeMemo(page, '买菜')
  await expect(card(other, '买菜')).toBeVisible({ timeout: 5000 })
  await writeMemo(other, '做饭')
  await expect(card(page, '做饭')).toBeVisible({ timeout: 5000 })
})

test('where no socket can be had, the next minute brings it', async ({ page, server }) => {
  // This has to come before signing in, since only sockets opened afterwards are caught. The
  // pattern matches any address, and each socket is closed at once.
  await page.routeWebSocket(/./, socket => socket.close())
  await page.clock.install()
  const { make } = await signIn(page, server.address)
  await type(page, '/pages/memo/list')
  await expect(button(page, '新建备忘录')).toBeVisible()
  await make('memo', { title: '买菜' })
  // the minute begins when the app has started all that it does by itself
  await expect(async () => {
    // The whole block is repeated until it passes: each round moves the clock on by a minute and
    // gives the memo one real second to appear.
    await page.clock.fastForward(60_000)
    await expect(card(page, '买菜')).toBeVisible({ timeout: 1000 })
  }).toPass()
  // Several minutes may have passed by now, and still the memo must be there just once.
  expect(await titles(page)).toEqual(['买菜'])
})
