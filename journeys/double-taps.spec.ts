// Where a tap puts something else under the finger, the second one of a double tap does nothing to that.
import { button, doubleTap, expect, signIn, test, top, type } from './fixture'

test('a double tap starts a session, changes the semester, pins a memo and books a meal, and no more', async ({
  page,
  server,
}) => {
  const { ask, make } = await signIn(page, server.address)
  for (const name of ['春季', '秋季']) await make('semester', { name, startDate: '2026-09-01', endDate: '2027-02-01' })
  for (const title of ['甲', '乙', '丙']) await make('memo', { title, isPinned: title === '甲' })

  await type(page, '/pages/focus/timer')
  // The 900 ms are what the events' timeStamp says, not real waiting; the second tap hits whatever
  // has replaced the button by then.
  await doubleTap(button(page, '开始专注'), 900)
  await expect.poll(() => ask('focus-session/list')).toMatchObject([{ status: 1 }])

  await type(page, '/pages/schedule/semester-manage')
  await button(page, '设为当前').first().click()
  await expect(button(page, '设为当前')).toHaveCount(1)
  await doubleTap(button(page, '设为当前'))
  const semesters: { isCurrent: boolean; isArchived: boolean }[] = await ask('semester/list')
  // The first tap makes the second semester current. The second tap must not archive it, nor hand
  // the mark back.
  expect(semesters.map(({ isCurrent, isArchived }) => [isCurrent, isArchived])).toEqual([
    [false, false],
    [true, false],
  ])

  await type(page, '/pages/memo/list')
  // 甲 is pinned already, so one more makes two; a second tap that took effect would give three or
  // one.
  await doubleTap(button(page, '置顶').first())
  await expect(button(page, '取消置顶')).toHaveCount(2)

  await type(page, '/pages/tallora/task/list')
  await top(page)
    .getByPlaceholder(/^输入任务/)
    .fill('记账午饭25元')
  // Both clicks are made inside the page, the second in the first frame that shows the result,
  // sooner than a call from the test could come. By then it could be an empty form that is sent,
  // which would bring the toast checked below.
  await button(page, '创建').evaluate(async (element: HTMLElement) => {
    element.click()
    while (!document.body.textContent?.includes('记账 餐饮 ¥25.00')) await new Promise(requestAnimationFrame)
    element.click()
  })
  expect(await page.evaluate(() => Reflect.get(window, 'told'))).not.toContain('请输入内容')
})
