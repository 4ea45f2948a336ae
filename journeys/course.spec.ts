// A student's week: courses, an exam, an assignment and the semester.
import type { Page } from '@playwright/test'
import { button, dialog, expect, installed, seeToast, signIn, test, top, type } from './fixture'

const fill = (page: Page, hint: string, text: string) => top(page).getByPlaceholder(hint).fill(text)

/** Takes what the wheels open on, with another hour or year where one is named. */
async function choose(page: Page, label: string, part = '') {
  await top(page).getByRole('group', { name: label }).getByRole('button').first().click()
  // `exact` keeps a short number from matching inside a longer text, and `first` settles it where
  // more than one wheel has the same entry.
  if (part) await dialog(page, label).getByText(part, { exact: true }).first().dispatchEvent('click')
  await dialog(page, label).getByRole('button', { name: '确定' }).click()
  // Until the dialog is gone it could catch the click meant for the next field.
  await expect(dialog(page, label)).toBeHidden()
}

async function addCourse(page: Page, name: string, weekday: string) {
  await button(page, '新增课程').last().click()
  await fill(page, '请输入课程名称', name)
  await button(page, weekday).click()
  await choose(page, '开始时间')
  await choose(page, '结束时间', '11')
  // The second tap of the double click must not save another course, which the count on the server
  // shows later.
  await button(page, '保存').dblclick()
  await expect(page).toHaveURL(/schedule\/week$/)
}

test('courses, an exam and an assignment stand on their day, one course entered in a tunnel', async ({
  page,
  server,
  context,
}) => {
  const { ask } = await signIn(page, server.address)
  await installed(page)
  // `getDay` gives 0 for Sunday, so the string starts with 日: a Wednesday is 3 and becomes 周三.
  const weekday = `周${'日一二三四五六'[new Date().getDay()]}`
  await type(page, '/pages/schedule/week')
  await addCourse(page, '高等数学', weekday)
  await context.setOffline(true)
  await addCourse(page, '大学英语', weekday)
  // Still offline: the course entered in the tunnel has to come back from what the browser keeps.
  await page.reload()
  // side by side in the grid: each can be tapped
  const day = top(page).getByRole('region', { name: weekday })
  await day.getByRole('button', { name: /大学英语/ }).click()
  // Changes a course that the server doesn't know yet. Creation and change must end up as one
  // course, so that two are counted once the line is back.
  await fill(page, '请输入教室位置', 'A1')
  await button(page, '保存').click()
  await expect(day.getByRole('button', { name: /大学英语.*A1/ })).toBeVisible()
  await context.setOffline(false)
  await expect.poll(async () => (await ask('schedule/list')).length).toBe(2)

  await button(page, /整理考试安排/).click()
  await button(page, '新建考试').click()
  await fill(page, '请输入考试标题', '期末')
  await button(page, '保存').click()
  // Without a date nothing is saved and the form stays open with its title, so the journey goes on
  // filling it in.
  await seeToast(page, '请选择考试日期')
  await choose(page, '考试日期')
  await choose(page, '考试时间', '14')
  await button(page, '保存').dblclick()
  await expect(button(page, /期末.*今天考试.*14:00/)).toBeVisible()
  await page.goBack()

  await button(page, /管理截止事项/).click()
  await button(page, '新建作业').click()
  await fill(page, '请输入作业标题', '习题')
  await top(page).getByRole('group', { name: '关联课程' }).getByRole('button').click()
  await dialog(page, '关联课程')
    .getByRole('button', { name: /高等数学/ })
    .click()
  await choose(page, '截止日期')
  await button(page, '保存').click()
  await expect(button(page, /习题.*今天截止.*高等数学/)).toBeVisible()
  await page.goBack()

  await button(page, /设置当前学期/).click()
  await button(page, '+ 添加学期').click()
  await fill(page, '例如：2026 春季学期', '秋季')
  await choose(page, '开始日期')
  // An end this far away keeps the semester running on whatever day the journey is run.
  await choose(page, '结束日期', '2099年')
  await button(page, '创建学期').click()
  await button(page, '设为当前').click()
  await expect(top(page)).toContainText('进行中')
  await button(page, '归档').click()
  await expect(top(page)).not.toContainText('进行中')
  await button(page, '设为当前').click()
  await expect(top(page)).toContainText('进行中')
  await page.goBack()

  await page.reload()
  await expect(top(page)).toContainText('秋季')
  // The texts of neighbouring elements join without a space: assignment and its course, then exam
  // and its time.
  await expect(day).toContainText('📝 习题高等数学📋 期末14:00')
  // The anchor is needed because the assignment's button also contains the course's name, though
  // not at its start.
  await day.getByRole('button', { name: /^高等数学/ }).click()
  await fill(page, '请输入课程名称', '高数')
  await button(page, '保存').click()
  // The assignment wasn't touched, yet it shows the new name: it follows the course and keeps no
  // old copy of the name on display.
  await expect(day).toContainText('📝 习题高数')
  await day.getByRole('button', { name: /期末/ }).click()
  await fill(page, '请输入考试标题', '期中')
  // Deleting must work although the title has just been changed and not saved.
  await button(page, '删除').click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(top(page)).toContainText('暂无考试')
  // An empty list also proves that the double click on 保存 had made a single exam.
  expect(await ask('exam/list')).toEqual([])
  await page.goBack()
  // however often something was saved, one step leaves the week
  await page.goBack()
  // Saving must not pile up pages in the history: from the week, one step back reaches the page
  // before it.
  await expect(page).toHaveURL(/index\/schedule$/)
  await expect(top(page)).toContainText('大学英语')
})

test('in a wide window the whole week stands side by side, and other pages stay a column', async ({ page, server }) => {
  await signIn(page, server.address)
  const days = top(page).getByRole('region', { name: /^周./ })
  const width = () => page.locator('#app').evaluate(app => app.clientWidth)
  await type(page, '/pages/schedule/week')
  await expect(days).toHaveCount(1)
  await page.setViewportSize({ width: 1280, height: 900 })
  await expect(days).toHaveCount(7)
  // Polled because the layout follows the new window size with a delay. The week takes 1200 of the
  // 1280 pixels, while the list page below keeps to 480.
  await expect.poll(width).toBe(1200)
  await type(page, '/pages/schedule/list')
  await expect.poll(width).toBe(480)
})
