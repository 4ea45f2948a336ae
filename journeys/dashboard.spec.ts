// Dashboards: built, looked at with one's own figures, found on another device.
import { button, dialog, expect, keys, seeToast, signIn, test, top, type } from './fixture'

test('a dashboard is built and arranged, and shows the same figures on another device', async ({
  page,
  server,
  context,
  browser,
}) => {
  const { ask, make } = await signIn(page, server.address)
  // Cookies and local storage are copied before the dashboard exists, so the second device starts
  // signed in but has to get the dashboard from the server.
  const session = await context.storageState()
  // The Swedish locale writes year-month-day in local time, whereas `toISOString` could give the
  // neighbouring day near midnight.
  const accountDate = new Date().toLocaleDateString('sv')
  // 12.1 and 23.25 add up to the 35.35 that the pie chart has to show on the other device.
  for (const amount of [12.1, 23.25]) await make('account', { type: 1, amount, categoryName: '餐饮', accountDate })

  await type(page, '/pages/index/apps')
  await button(page, '仪表板').click()
  await button(page, '创建自定义仪表板').click()
  await button(page, /支出饼图/).click()
  // the app ends before it is saved
  await expect.poll(() => keys(page)).toContainEqual(expect.stringContaining('form:'))
  // The draft's key was awaited first; reloading earlier could lose the widget that is to be
  // restored.
  await page.reload()
  await page.getByRole('button', { name: '继续编辑' }).click()
  await expect(button(page, '移动支出饼图')).toBeVisible()
  for (const name of [/任务趋势图/, /习惯热力图/]) await button(page, name).first().click()
  const handle = button(page, '移动支出饼图')
  await handle.scrollIntoViewIfNeeded()
  // Mouse positions are relative to the window, so the handle is scrolled into view before it is
  // measured.
  const { x, y } = (await handle.boundingBox())!
  await page.mouse.move(x + 20, y + 20)
  await page.mouse.down()
  // Dragged down by 100 pixels in several moves, as a single jump might not be taken for dragging.
  // The pie chart passes the trend chart, hence the order trend, pie, heat map in the saved list.
  await page.mouse.move(x + 20, y + 120, { steps: 5 })
  await page.mouse.up()
  await button(page, '设置习惯热力图').click()
  await dialog(page, '组件设置').getByPlaceholder('组件名称').fill('打卡')
  await dialog(page, '组件设置').getByRole('button', { name: '全宽' }).click()
  await dialog(page, '组件设置').getByRole('button', { name: '确定' }).click()
  await button(page, '保存仪表板').dblclick()
  await seeToast(page, '保存成功')
  await top(page).getByPlaceholder('输入仪表板名称').fill('生活')
  // Saved again under a new name: the list below must hold one dashboard, so neither this nor the
  // double click may have made another.
  await button(page, '保存仪表板').click()
  await expect
    .poll(() => ask('dashboard/custom/list'))
    .toMatchObject([
      {
        name: '生活',
        widgets: [{ widgetId: 'trend-task' }, { widgetId: 'pie-expense' }, { title: '打卡', size: 'full' }],
      },
    ])

  // This removal is discarded on leaving, so the saved dashboard keeps its three widgets.
  await button(page, /移除打卡/).click()
  await page.goBack()
  await page.getByRole('button', { name: '放弃' }).click()
  await expect(button(page, /^生活 自定义/)).toBeVisible()

  const other = await (await browser.newContext({ storageState: session })).newPage()
  await other.goto(`${server.address}/#/pages/tallora/dashboard/index`)
  await button(other, /^生活 自定义/).click()
  await expect(top(other)).toContainText('总计: ¥35.35')
  await expect(top(other).getByRole('img', { name: /餐饮 ¥35.35/ })).toBeVisible()

  // The wait starts before the export is asked for, since the download may begin right after the
  // click.
  const saved = other.waitForEvent('download')
  await button(other, '导出任务趋势图').click()
  await button(other, 'PNG格式').click()
  expect((await saved).suggestedFilename()).toMatch(/\.png$/)

  await button(other, '删除仪表板').click()
  await other.getByRole('button', { name: '确定' }).click()
  // Asked with the first device's session, so the deletion on the other one has reached the
  // server.
  await expect.poll(() => ask('dashboard/custom/list')).toEqual([])
})

test('a finger on a chart is told the day under it', async ({ page, server }) => {
  await signIn(page, server.address)
  await type(page, '/pages/tallora/visualization/test-trend/index')
  const chart = top(page).getByRole('img', { name: /早起/ })
  await chart.scrollIntoViewIfNeeded()
  const { x, y, width } = (await chart.boundingBox())!
  // Taps near the left and right edges must find the first and last day, with one figure for each
  // of the three series. `as const` keeps the pairs typed as number and text.
  for (const [at, told] of [
    [8, '1/1: 1, 1, 0'],
    [width - 4, '1/15: 0, 1, 1'],
  ] as const) {
    await page.touchscreen.tap(x + at, y + 100)
    await seeToast(page, told)
  }
  await button(page, '阅读').click()
  await seeToast(page, '系列1: 隐藏')
})
