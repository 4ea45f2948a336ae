// Periods recorded on the calendar, and the same prediction wherever it shows.
import type { Page } from '@playwright/test'
import { button, expect, installed, signIn, start, test, top, type } from './fixture'

/**
 * The name of a day begins with its number. For 3 the lookahead turns away 30 and 31 as well as a
 * name that begins with 3月.
 */
const day = (page: Page, number: number) => button(page, new RegExp(`^${number}(?![\\d月])`))
const history = (page: Page) => top(page).getByRole('button', { name: /经期 \d+ 天/ })

test('six months of periods predict the same on all screens, and one is mended', async ({ page, server, context }) => {
  const { ask } = await signIn(page, server.address)
  await installed(page)
  await type(page, '/pages/period/home')
  await expect(top(page)).toContainText('等待更多记录')
  // The calendar stays where it was, so each round goes one month further back. Days 3 to 7 make a
  // period of five days.
  for (let months = 1; months <= 6; months++) {
    await button(page, '上个月').click()
    await day(page, 3).click()
    // Tapped twice in haste; the count of the history below shows that it still makes one record.
    await button(page, '经期从这天开始').dblclick()
    await day(page, 7).click()
    await button(page, '经期在这天结束').dblclick()
    await expect(history(page)).toHaveCount(months)
    await expect(top(page)).toContainText('已记录为经期')
  }
  // the list holds the newest six: any other is mended from its day
  await button(page, '查看记录').click()
  await expect(button(page, '删除')).toBeVisible()
  await page.goBack()

  // The records reach the server in their own time, hence the poll; the prediction is asked for
  // after all six are there.
  await expect.poll(async () => (await ask('period/list')).length).toBe(6)
  const { nextPredictedDate, avgCycleLength } = await ask('period/prediction')
  // Number drops leading zeros: 2031-04-09 is 4/9 on the home page, while the calendar below keeps
  // them as 04月09日.
  const [, month, date] = nextPredictedDate.split('-').map(Number)
  async function seeEverywhere() {
    await type(page, '/pages/period/home')
    await expect(top(page)).toContainText(`平均周期${avgCycleLength}`)
    await expect(top(page)).toContainText(`下次预测${month}/${date}周期日历`)
    await type(page, '/pages/period/calendar')
    await expect(top(page)).toContainText(`下次经期${nextPredictedDate.slice(5).replace('-', '月')}日`)
    await type(page, '/pages/index/apps')
    await expect(button(page, /查看详情/)).toContainText(`平均周期${avgCycleLength}经期天数5`)
  }
  await seeEverywhere()
  await context.setOffline(true)
  // Started without a network, the app has to show from the device the same figures that the
  // server gave before.
  await start(page)
  await expect(page).toHaveURL(/index\/schedule$/)
  await seeEverywhere()

  // days to come are only looked at
  await type(page, '/pages/period/home')
  await button(page, '下个月').click()
  await day(page, 3).click()
  await expect(button(page, '经期从这天开始')).toHaveCount(0)

  await history(page).first().click()
  await button(page, '痛经').click()
  await button(page, '量多').click()
  await top(page)
    .getByPlaceholder(/其他情况/)
    .fill('很累')
  await button(page, '保存记录').dblclick()
  await expect(history(page).first()).toContainText('待同步')
  // The first in the history is the newest and gets the notes; the last is the oldest and goes.
  await history(page).last().click()
  await button(page, '删除').click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(history(page)).toHaveCount(5)

  // A period that begins today replaces the prediction made from the earlier ones. It isn't among
  // those that history counts, which stay five, though the server lists six in the end.
  await button(page, '记录本次').click()
  await button(page, '保存记录').dblclick()
  await expect(top(page)).toContainText('经期中第 1 天')
  await expect(top(page)).not.toContainText(`下次预测${month}/${date}周期日历`)

  await button(page, '偏好设置').click()
  await top(page)
    .getByRole('switch', { name: /显示预测日期/ })
    .click()
  await button(page, '返回').click()
  await expect(history(page)).toHaveCount(5)
  await expect(top(page)).not.toContainText('预测经期')

  await context.setOffline(false)
  await type(page, '/pages/period/calendar')
  await expect.poll(async () => (await ask('setting/get')).homeWidgets).toContain('"showPrediction":false')
  await expect.poll(async () => (await ask('period/list')).length).toBe(6)
  // The newest comes first: the one begun today, still without an end, then last month's with its
  // notes. Both were written without a network.
  const [begun, edited] = await ask('period/list')
  expect(begun).toMatchObject({ endDate: null, duration: 5 })
  expect(edited).toMatchObject({
    symptoms: '{"symptoms":["痛经"],"flow":"量多"}',
    intensity: 3,
    remark: '很累',
    notes: '很累',
  })
})
