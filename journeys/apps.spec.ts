// The apps tab, arranged to one's own taste.
import { button, expect, signIn, test, top } from './fixture'

test('an app that was moved and one without a card stay so after a restart, and all open', async ({ page, server }) => {
  await signIn(page, server.address)
  await page.goto('/#/pages/index/apps')
  await button(page, '应用管理').click()
  const sheet = page.getByRole('dialog', { name: '应用管理' })
  await sheet.getByRole('switch', { name: '应用排序' }).click()
  // Three presses bring 记账 to the head of the list.
  for (const _step of [1, 2, 3]) await sheet.getByRole('button', { name: '上移记账' }).press('Enter')
  await sheet.getByRole('switch', { name: '显示备忘录' }).click()
  await sheet.getByRole('button', { name: '关闭' }).click()

  // The order of these lines is what is tested. 备忘录 is still among them, as switching off its card
  // does not take away its button.
  const arranged = `
    - button "记账"
    - button "纪念日"
    - button "日记"
    - button "生理期"
    - button "课程表"
    - button "习惯打卡"
    - button "目标"
    - button "事项"
    - button "备忘录"`
  await expect(top(page)).toMatchAriaSnapshot(arranged)
  // The same snapshot after a reload shows that the arrangement was stored.
  await page.reload()
  await expect(top(page)).toMatchAriaSnapshot(arranged)

  await button(page, '纪念日').first().click()
  await expect(page).toHaveURL(/countdown\/list$/)
})

test('a card tells what its app holds, folds, and opens the app', async ({ page, server }) => {
  const { make } = await signIn(page, server.address)
  // getDay() counts from Sunday as 0, while weekDay runs from Monday as 1, so adding 1 gives
  // tomorrow: on a Wednesday 3 becomes 4, on a Saturday 6 becomes 7, and no wrap is needed.
  await make('schedule', { courseName: '高等数学', weekDay: new Date().getDay() + 1 }) // tomorrow
  // The Swedish locale writes a date as year-month-day, the form the records take.
  const inDays = (days: number) => new Date(Date.now() + days * 86_400_000).toLocaleDateString('sv')
  // One is due today and one in a week. Only the first falls in this week, hence the count of 1
  // below; the exam in 30 days leaves its count at 0.
  for (const days of [0, 7]) await make('assignment', { title: '习题', dueDate: `${inDays(days)}T20:00:00` })
  await make('exam', { title: '期末', examDate: inDays(30) })
  await page.goto('/#/pages/index/apps')
  await expect(top(page)).toContainText(/本周\s*课程1作业1考试0\s*今天还没有课程安排/)
  await button(page, /还没有备忘录/).click()
  await expect(page).toHaveURL(/memo\/list$/)

  await button(page, '新建备忘录').click()
  const sheet = page.getByRole('dialog', { name: '新建备忘录' })
  await sheet.getByPlaceholder('标题').fill('购物清单')
  await sheet.getByRole('button', { name: '完成' }).click()
  await expect(sheet).toBeHidden()
  await page.goBack()
  // Only a title was filled in, so the card says 无内容 where the text would be.
  const card = button(page, /购物清单.*无内容.*今天/)
  await expect(card).toBeVisible()
  // The name is on more than one button; the last is the card's own, which folds it.
  await button(page, '备忘录').last().click()
  await expect(card).toBeHidden()
})

test('the records hub, below all cards, tells of the month what bookkeeping tells', async ({ page, server }) => {
  const { make } = await signIn(page, server.address)
  // Dates are those of Shanghai, whatever zone the test machine is in.
  const daysAgo = (days: number) =>
    new Date(Date.now() - days * 86_400_000).toLocaleDateString('sv-SE', { timeZone: 'Asia/Shanghai' })
  // 1000.10 - 35.65 = 964.45. The 500 lies 40 days back, further than the longest month reaches,
  // so it must stay out of the sum on any day the test runs.
  for (const entry of [
    { accountDate: daysAgo(0), type: 2, amount: 1000.1 },
    { accountDate: daysAgo(0), type: 1, amount: 35.65 },
    { accountDate: daysAgo(40), type: 1, amount: 500 },
  ])
    await make('account', entry)
  await page.goto('/#/pages/index/apps')
  await button(page, '记录中心').click()
  await expect(top(page).getByText('+964.45')).toBeVisible()
  await button(page, /^记账/).click()
  await expect(top(page).getByText('¥964.45')).toBeVisible()
})
