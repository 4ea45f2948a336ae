// A week planned by thumb, half of it in a tunnel.
import type { Locator, Page } from '@playwright/test'
import { button, card, dialog, doubleTap, expect, installed, seeToast, signIn, test, titles, top } from './fixture'

/**
 * Exact, because short names occur within longer ones: '完成' would also match '完成买牛奶'.
 */
const within = (place: Locator, name: string) => place.getByRole('button', { name, exact: true })

/** Pulls a card to the left, as a finger does. */
async function swipe(page: Page, title: string) {
  const box = await card(page, title).boundingBox()
  if (!box) throw new Error(`No card: ${title}`)
  const y = box.y + box.height / 2
  await page.mouse.move(box.x + 250, y)
  await page.mouse.down()
  // A hundred pixels to the left, from 250 to 150, in five moves. A single jump would give the
  // page no movement to follow.
  await page.mouse.move(box.x + 150, y, { steps: 5 })
  await page.mouse.up()
}

/** Takes a card by its handle and lets it go so many rows below. */
async function drag(page: Page, title: string, rows: number) {
  const handle = top(page).getByRole('button', { name: `移动${title}` })
  // The mouse works in coordinates of the visible window, so the handle has to be in view before
  // its box is measured.
  await handle.scrollIntoViewIfNeeded()
  const box = await handle.boundingBox()
  if (!box) throw new Error(`No card: ${title}`)
  const [x, y] = [box.x + box.width / 2, box.y + 20]
  await page.mouse.move(x, y)
  await page.mouse.down()
  // A row counts as 120 pixels: one row down moves the pointer by 120, two by 240.
  await page.mouse.move(x, y + rows * 120, { steps: 5 })
  await page.mouse.up()
}

test('what is planned without a network survives a reload and reaches the server', async ({
  page,
  server,
  context,
}) => {
  const { ask } = await signIn(page, server.address)
  await installed(page)
  // Fills the title, runs the optional extra steps and saves with a double click. The list at the
  // end has exactly two tasks, so no double click may have made a second one.
  const add = async (title: string, fill?: () => Promise<void>) => {
    await button(page, '新建日程').click()
    await dialog(page, '日程').getByLabel('标题').fill(title)
    await fill?.()
    await within(dialog(page, '日程'), '保存').dblclick()
    await expect(dialog(page, '日程')).toBeHidden()
  }
  await add('买牛奶')
  await expect(card(page, '买牛奶')).toContainText('事项')

  // '买牛奶' is already on the server. From here on each change has to be kept on the device, across
  // the reload below as well.
  await context.setOffline(true)
  await add('组会', async () => {
    await dialog(page, '日程')
      .getByRole('button', { name: /^选择重要程度/ })
      .click()
    await within(dialog(page, '选择重要程度'), '重要不紧急').click()
    await dialog(page, '日程')
      .getByRole('button', { name: /^选择标签/ })
      .click()
    await within(dialog(page, '选择标签'), '学习').click()
    await within(dialog(page, '日程'), '选择日期和时间').click()
    const time = dialog(page, '选择日期和时间')
    await time.getByRole('tab', { name: '时间段' }).click()
    await time.getByRole('group', { name: '重复' }).getByRole('button').click()
    await within(dialog(page, '重复'), '每周').click()
    await within(time, '确定').click()
  })
  // Nobody typed a time. 09:00-10:00 is what the picker offers for a range.
  await expect(card(page, '组会')).toContainText(/重复.*09:00-10:00/)
  await top(page).getByRole('button', { name: '完成买牛奶' }).click()
  await expect(top(page).getByRole('button', { name: '完成买牛奶' })).toHaveAttribute('aria-pressed', 'true')
  // Made and deleted within the same offline stretch, so the server must never end up with it.
  await add('删掉我')
  await swipe(page, '删掉我')
  await within(top(page).locator('.swipe').filter({ hasText: '删掉我' }), '删除').click()
  await seeToast(page, '删除成功')

  await page.reload()
  await expect(card(page, '组会')).toContainText('09:00-10:00')
  await card(page, '组会').getByText('组会').click()
  // Changes an entry whose creation hasn't been sent yet. The server must get one task with the
  // new title, not two.
  await dialog(page, '日程').getByLabel('标题').fill('周组会')
  await within(dialog(page, '日程'), '保存').click()
  // The open entry stands above the one that is done.
  await expect.poll(() => titles(page)).toEqual(['周组会', '买牛奶'])

  await context.setOffline(false)
  const held = { title: '周组会', priority: 2, tags: '学习', repeatType: 2, description: /range.*10:00/ }
  // toMatchObject would compare a regular expression as a value, so the description is wrapped in
  // stringMatching. The other fields mirror the choices above: priority 2 for '重要不紧急', repeatType
  // 2 for '每周', status 2 for done.
  await expect
    .poll(() => ask('task/list'))
    .toMatchObject([
      { ...held, description: expect.stringMatching(held.description) },
      { title: '买牛奶', status: 2 },
    ])
})

test('a lesson is given each week: the count of today, the month and the news of its end say so', async ({
  page,
  server,
}) => {
  const { make } = await signIn(page, server.address)
  // getDay gives 0 for Sunday, which the fallback turns into 7. Monday to Saturday stay 1 to 6.
  await make('schedule', { courseName: '英语', weekDay: new Date().getDay() || 7, startTime: '08:00:00' })
  // The lesson was made past the page, which shows it after loading anew.
  await page.reload()
  await expect(top(page).getByRole('heading', { name: '今日 1 项' })).toBeVisible()
  await expect(top(page).getByRole('tab', { name: '今天' })).toBeVisible()
  await button(page, '下一周').click()
  await expect(top(page).getByRole('tab').nth(1)).toHaveText(/^(\d+年)?\d+月\d+日$/)
  // Another week is on show, but the heading still counts today.
  await expect(top(page).getByRole('heading', { name: '今日 1 项' })).toBeVisible()
  await button(page, '月历').click()
  const marks = top(page).getByRole('img', { name: '有未完成' })
  // A month has at least four of each weekday. Without the chosen one, three marks are left.
  await expect.poll(() => marks.count()).toBeGreaterThan(2) // the chosen day bears none
  await swipe(page, '英语')
  await within(top(page).locator('.swipe'), '删除').click()
  await seeToast(page, '已从每一周的课表中删除，可在回收站恢复')
})

test('a new phone tells what is left for today, and follows a tick, before its lists are there', async ({
  page,
  server,
  context,
  browser,
}) => {
  const { make } = await signIn(page, server.address)
  // The sign-in is copied before anything is made, so the new phone can't have the entries in its
  // storage.
  const phone = await browser.newContext({ storageState: await context.storageState() })
  const dueDate = `${new Date().toLocaleDateString('sv')}T00:00:00`
  await make('schedule', { courseName: '英语', weekDay: new Date().getDay() || 7, startTime: '08:00:00' })
  for (const title of ['买菜', '交房租']) await make('task', { title, dueDate })
  const other = await phone.newPage()
  // The handler neither answers nor aborts, so the lists stay pending for the whole test. The
  // count has to come from some other answer.
  await other.route(/\/(task|schedule)\/list/, () => {}) // they are long on their way
  await other.goto(server.address)
  // Two tasks and one lesson make three. Ticking '买菜' then leaves two, still without the lists.
  await expect(top(other).getByRole('heading', { name: '今日 3 项' })).toBeVisible()
  await button(other, '完成买菜').click()
  await expect(top(other).getByRole('heading', { name: '今日 2 项' })).toBeVisible()
  await phone.close()
})

test('courses stand among the tasks; several entries are done at once, and sorted by hand', async ({
  page,
  server,
}) => {
  const { ask } = await signIn(page, server.address)
  const token = await page.evaluate(() => JSON.parse(localStorage.getItem('token') ?? ''))
  // Posts with the token the page itself uses, so the entries belong to the signed-in user.
  const make = (kind: string, data: object) =>
    page.request.post(`/api/tallora/${kind}/create`, { data, headers: { authorization: `Bearer ${token}` } })
  await make('schedule', { courseName: '高等数学', weekDay: 1, startTime: '08:00:00' })
  // 5 January 2026 is a Monday, the same weekday as the course.
  for (const title of ['乙', '甲']) await make('task', { title, dueDate: '2026-01-05T18:30:00' })
  await page.reload()
  await expect.poll(() => titles(page)).toEqual(['甲', '乙', '高等数学'])

  await expect(button(page, /^完成/)).toHaveCount(2) // a lesson can't be ticked
  await doubleTap(within(card(page, '甲'), '延期'))
  // The postponed task drops below the course, to the end of the list.
  await expect.poll(() => titles(page)).toEqual(['乙', '高等数学', '甲'])

  // The button's name goes on after these words, so only its beginning is matched.
  await doubleTap(button(page, /^排序方式/))
  await within(dialog(page, '排序方式'), '自由排序 长按可拖拽调整顺序').click()
  // The handle obeys the arrow keys as well as a pull. This puts '乙' above '甲', and the pull after
  // it takes it one row down again.
  await top(page).getByRole('button', { name: '移动乙' }).press('ArrowUp')
  await expect.poll(() => titles(page)).toEqual(['高等数学', '乙', '甲'])
  await drag(page, '乙', 1)
  await button(page, '完成').click()
  await expect.poll(() => titles(page)).toEqual(['高等数学', '甲', '乙'])

  await button(page, '更多操作').click()
  await within(dialog(page, '更多操作'), '☑ 批量编辑').click()
  await top(page).getByLabel('全选').check()
  await top(page).getByRole('toolbar').getByRole('button', { name: '删除' }).click()
  // Cancelling must keep the selection, because the next tap completes the very same entries.
  await page.getByRole('dialog', { name: '确认删除' }).getByRole('button', { name: '取消' }).click()
  await top(page).getByRole('toolbar').getByRole('button', { name: '完成' }).click()
  // The course was selected along with the rest. It is skipped and reported, while the two tasks
  // are completed all the same.
  await seeToast(page, '课程表不支持此操作(1项)')
  await expect.poll(() => ask('task/list')).toMatchObject([{ status: 2 }, { status: 2 }])
  await expect.poll(() => ask('user/experience')).toMatchObject({ totalCompleted: 2, totalOverdue: 0 })
})

test('a task that repeats comes back when it is done, in a tunnel too, and goes when that is taken back', async ({
  page,
  server,
  context,
}) => {
  const { ask } = await signIn(page, server.address)
  await installed(page)
  // The new task takes its repetition from the chosen tab: nothing in the form sets it, yet the
  // server later shows repeatType 1.
  await top(page).getByRole('tab', { name: '重复' }).click()
  await button(page, '新建日程').click()
  await dialog(page, '日程').getByLabel('标题').fill('浇花')
  await dialog(page, '日程').getByLabel('标题').press('Enter')
  await expect(card(page, '浇花')).toHaveCount(1)

  // The argument is the state before the tap: false ticks an open entry, true takes back a
  // finished one. It also picks the right card when both are on show.
  const tick = async (isDone: boolean) => {
    await page.waitForTimeout(500) // or it is a double tap
    await top(page).getByRole('button', { name: '完成浇花', pressed: isDone }).click()
  }
  await context.setOffline(true)
  await tick(false)
  await top(page).getByRole('tab', { name: '全部' }).click()
  // The finished one and its successor, which the device had to make without the server.
  await expect(card(page, '浇花')).toHaveCount(2)
  await tick(true)
  // Taking the tick back removes the successor too, otherwise each change of mind would leave
  // another copy.
  await expect(card(page, '浇花')).toHaveCount(1)
  await tick(false)
  await expect(card(page, '浇花')).toHaveCount(2)

  await page.reload()
  await context.setOffline(false)
  // Three taps made offline must come to exactly two tasks. The repetition has moved on to the
  // open one, and the finished one no longer repeats.
  await expect
    .poll(() => ask('task/list'))
    .toMatchObject([
      { status: 0, repeatType: 1 },
      { status: 2, repeatType: 0 },
    ])
  await expect(card(page, '浇花')).toHaveCount(2)
})

test("a mouse's other button shows what can be done with a row", async ({ page, server }) => {
  const { ask, make } = await signIn(page, server.address)
  await make('task', { title: '买菜' })
  await page.reload()
  // The right button takes the place of the swipe and brings up the same kind of delete button.
  await card(page, '买菜').click({ button: 'right' })
  await button(page, '删除').click()
  await expect.poll(() => ask('task/list')).toEqual([])
})
