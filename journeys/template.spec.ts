// A template that others may use: it makes one record for each application, and only its maker changes it.
import { button, dialog, expect, seeToast, signIn, test, top, type } from './fixture'

test('a public template makes a task for somebody else, once, and his rule runs', async ({ page, server, browser }) => {
  await signIn(page, server.address)
  await type(page, '/pages/template/index')
  await button(page, /创建自定义模板/).click()
  await top(page).getByPlaceholder('请输入模板名称').fill('项目计划')
  await top(page)
    .getByPlaceholder(/^任务标题/)
    .fill('{{项目名}}')
  await button(page, '备忘').click() // texts stay, whatever is tapped
  await button(page, '任务').click()
  // The variable is found by reading the braces in the title, so its name is filled in without
  // being typed.
  await expect(top(page).getByLabel('变量名')).toHaveValue('项目名')
  await top(page).getByPlaceholder('任务描述，可使用变量').fill('{{date}}')
  await top(page).getByRole('switch').first().click() // it stands below the new variable
  await button(page, '创建模板').dblclick()
  await expect(button(page, /查看模板详情：项目计划/)).toHaveCount(1)

  // A new context has its own storage, so the second person does not share the maker's session.
  const other = await (await browser.newContext()).newPage()
  const { ask, make } = await signIn(other, server.address)
  const actions = JSON.stringify([{ type: 'create_memo', config: { content: '有新任务' } }])
  // The rule has to exist before the template is applied, since the new task is what triggers it.
  await make('automation-rule', { name: '提醒', trigger: 'task_created', actions })
  await type(other, '/pages/template/index')
  await button(other, /查看模板详情：项目计划/).click()
  await expect(top(other)).toContainText('{{项目名}}')
  // The rating button is awaited first. A count of zero would also hold on a page that has not
  // loaded yet, and would prove nothing about editing and deleting.
  await expect(button(other, '评分')).toBeVisible()
  await expect(top(other).getByRole('button', { name: /编辑|删除/ })).toHaveCount(0)

  await button(other, '应用模板').click()
  const sheet = dialog(other, '填写模板变量')
  // Quotes, an ampersand and braces must all arrive as plain text: the value may not break the
  // template it is put into, and its own `{{date}}` may not be replaced in turn.
  await sheet.getByPlaceholder('请输入项目名').fill('"A" & {{date}}')
  // the server takes it, and the answer gets lost
  await other.route('**/apply-template*', route => route.fetch().then(() => route.abort()), { times: 1 })
  // Only the first answer is dropped, so a repeated request gets through. Despite that and the
  // double click, there may be one task and one memo from the rule.
  await sheet.getByRole('button', { name: '确认应用' }).dblclick()
  await expect(other).toHaveURL(/todo\/list$/)
  await expect(top(other)).toContainText('"A" & {{date}}')
  expect(await ask('memo/list')).toMatchObject([{ content: '有新任务' }])
  expect(await ask('task/list')).toMatchObject([{ title: '"A" & {{date}}' }])
})

test('a lesson is made for the weekday and hour that one says, and a day that has an entry is told first', async ({
  page,
  server,
}) => {
  const { ask, make } = await signIn(page, server.address)
  await type(page, '/pages/template/index')
  await button(page, /查看模板详情：每周会议/).click()
  await button(page, '应用模板').click()
  const sheet = dialog(page, '填写模板变量')
  await expect(sheet).toContainText('每周都有')
  // Confirming with nothing chosen must be refused with a message, and the sheet stays open for
  // the choices that follow.
  await sheet.getByRole('button', { name: '确认应用' }).click()
  await seeToast(page, '请填写所有必填项')
  await sheet.getByRole('button', { name: '请选择星期' }).click()
  await dialog(page, '每周').getByRole('button', { name: '周三' }).click()
  await sheet.getByRole('button', { name: '请选择开始时间' }).click()
  // The time is confirmed as the picker offers it, which gives 09:00:00. 周三 is stored as 3.
  await dialog(page, '开始时间').getByRole('button', { name: '确定' }).click()
  await sheet.getByRole('button', { name: '确认应用' }).click()
  await expect.poll(() => ask('schedule/list')).toMatchObject([{ weekDay: 3, startTime: '09:00:00' }])

  // The Swedish locale writes a date as year-month-day in local time, whereas an ISO string would
  // give the UTC day, which can differ near midnight.
  await make('diary', { content: '晴', diaryDate: new Date().toLocaleDateString('sv') })
  await type(page, '/pages/template/index')
  await button(page, /查看模板详情：每日小结/).click()
  await button(page, '应用模板').click()
  // Opening the existing entry replaces applying the template, so the text 晴 must still be there.
  await page.getByRole('button', { name: '打开日记' }).click()
  await expect(top(page).getByPlaceholder('记录今天的想法...')).toHaveValue('晴')
})
