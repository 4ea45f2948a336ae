// Plans for a week and for years, around New Year.
import { button, card, dialog, expect, installed, seeToast, signIn, start, test, top, type } from './fixture'

const day = 24 * 3_600_000

test('an unfinished week moves on across New Year, and a plan of two lists is ticked once', async ({
  page,
  server,
  context,
}) => {
  // A Friday, in the week from 22 to 28 December. The clock is set before the page loads, so the
  // app never sees the real date.
  await page.clock.install({ time: '2025-12-26T09:00' })
  const { ask } = await signIn(page, server.address)
  await installed(page)
  await type(page, '/pages/index/planning')
  await button(page, '新建规划').click()
  // Saving without a title must bring a message and leave the dialog open, as the next step fills
  // it in.
  await button(page, '保存').click()
  await seeToast(page, '请输入规划标题')
  await dialog(page, '规划').getByLabel('标题').fill('写年终总结')
  await button(page, /^选择重要程度/).click()
  await button(page, '重要不紧急').click()
  await button(page, '规划全周期同步').click()
  // This puts the one plan on the month's list as well as on the week's.
  await dialog(page, '规划全周期同步').getByLabel('月规划').check()
  await button(page, '确定').click()
  // The second click must not create a second plan; the list at the end holds exactly one.
  await button(page, '保存').dblclick()
  await expect(card(page, '写年终总结')).toContainText('12月22日 — 12月28日')
  await expect(card(page, '写年终总结').getByLabel('重要不紧急')).toBeVisible()

  // the tab stays open over the weekend, then a tunnel
  await page.clock.fastForward(5 * day)
  await button(page, /有 1 个遗留项目/).click()
  await context.setOffline(true)
  // A double click offline must still move the plan by one week only. Moved twice, it would stand
  // at 5 January.
  await button(page, '↻ 顺延').dblclick()
  await expect(card(page, '写年终总结')).toContainText('12月29日 — 1月4日')
  await expect(card(page, '写年终总结')).toContainText('待同步')
  await context.setOffline(false)

  // Now it is 1 January 2026, yet still the same week. The app counts it as the 53rd of 2025,
  // while ISO numbering would call it week 1 of 2026.
  await page.clock.fastForward(day)
  await page.reload()
  await expect(card(page, '写年终总结')).toContainText('12月29日 — 1月4日')
  await expect(top(page)).toContainText('2025年第 53 周')
  await top(page).getByRole('tab', { name: '月规划' }).click()
  // Ticked on the month's list and then looked up on the week's: both must show the same plan.
  await button(page, '完成写年终总结').click()
  await expect(card(page, '写年终总结')).toContainText('已完成')
  await top(page).getByRole('tab', { name: '周规划' }).click()
  await expect(card(page, '写年终总结')).toContainText('已完成')
  // toMatchObject also compares the length of an array, so this proves that the server holds a
  // single plan, in the new week and done.
  await expect.poll(() => ask('plan/list')).toMatchObject([{ planCycle: '2025-W53', status: 2, quadrant: 2 }])
})

test('a goal made under a second five-year plan stands there after a restart', async ({ page, server }) => {
  // In 2027 the period from 2026 to 2031 is the current one, so the plan made for 2031 is not what
  // the tab shows first.
  await page.clock.install({ time: '2027-01-04T09:00' })
  const { ask } = await signIn(page, server.address)
  await type(page, '/pages/index/planning')
  await top(page).getByRole('tab', { name: '五年规划' }).click()
  await button(page, '更多操作').click()
  await button(page, /五年规划分类/).click()
  await button(page, /新建五年规划/).click()
  await dialog(page, '新建五年规划').getByRole('button', { name: '第1个五年规划' }).click()
  await button(page, /第2个五年规划/).click()
  await button(page, '确定').click()
  await dialog(page, '五年规划分类').getByRole('button', { name: '关闭' }).click()
  await button(page, '+ 新增').click()
  await button(page, '三五计划').click()
  await button(page, '2031年').click()
  await button(page, '确认创建').click()

  await button(page, '新建规划').click()
  await dialog(page, '规划').getByLabel('标题').fill('有自己的书房')
  await button(page, '保存').click()
  await expect(card(page, '有自己的书房')).toContainText('三五规划')

  await start(page, '/#/pages/index/planning')
  await top(page).getByRole('tab', { name: '五年规划' }).click()
  // After the restart the first period is selected and empty, because the goal belongs to the
  // other plan. It must not have slipped back into the current one.
  await expect(top(page)).toContainText('暂无规划')
  const third = top(page).getByRole('tab', { name: '三五计划 (2031—2036)' })
  await third.click()
  await expect(card(page, '有自己的书房')).toBeVisible()

  // a goal becomes a plan for a month of other years, and the list behind the sheet goes along
  await top(page).getByRole('tab', { name: '一五计划 (2026—2031)' }).click()
  await button(page, '新建规划').click()
  await dialog(page, '规划').getByLabel('标题').fill('看房')
  await button(page, '保存').click()
  await card(page, '看房').getByText('看房').click()
  await dialog(page, '规划').getByRole('button', { name: '五年规划' }).click()
  await button(page, '月规划').click()
  // Matches whatever month is set at the moment, by its four digits and hyphen.
  await dialog(page, '规划')
    .getByRole('button', { name: /^\d{4}-/ })
    .click()
  // Sends the click straight to the element, so the year need not be scrolled into view first.
  await dialog(page, '起始时间').getByText('2033年').dispatchEvent('click')
  await button(page, '确定').click()
  // 2033 lies between 2031 and 2036, so the tab behind the dialog has to change before anything is
  // saved.
  await expect(third).toHaveAttribute('aria-selected', 'true')
  await expect(dialog(page, '规划').getByRole('button', { name: /^2033-/ })).toBeVisible()
  await button(page, '保存').click()
  // The changed goal is now a month's plan in 2033, and the first one keeps its type. The month
  // itself is left open.
  await expect
    .poll(() => ask('plan/list'))
    .toMatchObject([{ planType: 2, planCycle: expect.stringMatching(/^2033-\d\d$/) }, { planType: 4 }])
})

test('without a network from the start: the room of an exam, a tick, next week; another device has it once', async ({
  page,
  server,
  context,
  browser,
}) => {
  // A context of its own shares no storage with the first page, as on a second device.
  const tablet = await (await browser.newContext()).newPage()
  for (const device of [page, tablet]) await device.clock.install({ time: '2026-03-11T09:00' })
  const { mobile, make } = await signIn(page, server.address)
  await make('exam', { title: '高数期末', examDate: '2026-03-12', location: 'A楼301' })
  await make('assignment', { title: '习题三' })
  await installed(page)
  await type(page, '/pages/schedule/week')
  await expect(top(page)).toContainText('高数期末')
  await expect(button(page, /习题三.*未设置时间/)).toBeVisible()
  await page.waitForTimeout(1500) // copies are written a second after they change

  await context.setOffline(true)
  // A fresh start without a network, so the exam and its room can only come from what the device
  // kept. The clock says 11 March, which makes the 12th tomorrow.
  await start(page, '/#/pages/schedule/exam-list')
  await expect(button(page, /高数期末.*明天考试.*A楼301/)).toBeVisible()
  await type(page, '/pages/schedule/assignment-list')
  await button(page, /习题三/).click()
  await button(page, '已完成').click()
  await button(page, '保存').click()
  await expect(button(page, /习题三.*待同步.*已完成/)).toBeVisible()
  await type(page, '/pages/index/planning')
  await button(page, '新建规划').click()
  await dialog(page, '规划').getByLabel('标题').fill('复习线代')
  // The week of Monday 9 March is preset; choosing the 16th moves the plan to the 16th to the
  // 22nd.
  await dialog(page, '规划').getByRole('button', { name: '2026-03-09' }).click()
  await dialog(page, '起始时间').getByText('16日').dispatchEvent('click')
  await button(page, '确定').click()
  await button(page, '保存').click()
  // Waits until the dialog has closed, so that the restart does not cut off the saving.
  await expect(dialog(page)).toHaveCount(0)
  await start(page, '/#/pages/index/planning')
  await expect(card(page, '复习线代')).toContainText('3月16日 — 3月22日')

  await context.setOffline(false)
  // The plan must have reached the server before the tablet signs in, or the tablet could load a
  // list without it.
  await expect(card(page, '复习线代')).not.toContainText('待同步')
  await signIn(tablet, server.address, mobile)
  await type(tablet, '/pages/index/planning')
  // Exactly one: sending what was made offline must not leave a double on the server.
  await expect(card(tablet, '复习线代')).toHaveCount(1)
  await type(tablet, '/pages/schedule/assignment-list')
  await expect(button(tablet, /习题三.*已完成/)).toHaveCount(1)
})
