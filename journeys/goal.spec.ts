// A goal and its check-ins, a day at a time.
import { button, dialog, expect, installed, seeToast, signIn, test, top, type } from './fixture'

test('a goal is set, ticked once a day, and looked at, also in a tunnel', async ({ page, server, context }) => {
  const { ask } = await signIn(page, server.address)
  await installed(page)
  await type(page, '/pages/goal/list')
  await button(page, '新建目标').click()
  await top(page).getByPlaceholder('请输入目标名称').fill('跑步')
  await top(page).getByPlaceholder('请输入目标次数').fill('2')
  // Each round saves too early on purpose: the toast must name the first date still missing, and
  // only then is that date chosen. The pairs therefore stand in the order in which the form asks
  // for them.
  for (const [label, year] of [
    ['开始日期', '2026年'],
    ['结束日期', '2030年'],
  ] as const) {
    await button(page, '保存').click()
    await seeToast(page, `请选择${label}`)
    await top(page).getByRole('group', { name: label }).getByRole('button').click()
    // dispatchEvent skips the checks of visibility and position that click() makes first.
    await dialog(page, label).getByText(year).dispatchEvent('click')
    await dialog(page, label).getByRole('button', { name: '确定' }).click()
  }
  // The second click must not make a second goal: the server's list is later matched against
  // exactly one.
  await button(page, '保存').dblclick()
  await expect(page).toHaveURL(/goal\/list$/)
  await expect(top(page)).toContainText('0/2 次')

  await context.setOffline(true)
  await button(page, '打卡：跑步').click()
  await expect(top(page)).toContainText('1/2 次')
  // Still offline, so both the page and the tick have to come from the device.
  await page.reload()
  await expect(top(page)).toContainText('1/2 次')
  await context.setOffline(false)
  await expect
    .poll(() => ask('goal/list'))
    .toMatchObject([{ title: '跑步', currentValue: 1, targetValue: 2, status: 0 }])

  await button(page, /^跑步/).click()
  await button(page, '编辑目标').click()
  // One check-in is done, so lowering the target from 2 to 1 makes it 1/1, shown as 100%.
  await top(page).getByPlaceholder('请输入目标次数').fill('1')
  await button(page, '保存').click()
  await expect(page).toHaveURL(/goal\/list$/)
  await expect(top(page)).toContainText('100%')
  await button(page, /^跑步/).click()
  await button(page, /更多/).click()
  await expect(top(page)).toContainText('连续打卡1')
  // made by mistake
  await button(page, '今天已打卡').click()
  await seeToast(page, '已取消打卡')
  await expect(top(page)).toContainText('连续打卡0')
})
