// What the app says by itself is so, comes in time, and stands in nobody's way.
import { button, expect, signIn, start, test, top, type } from './fixture'

test('a form tells the next reminder as its page does afterwards', async ({ page, server }) => {
  const { ask, make } = await signIn(page, server.address)
  await make('task', {
    title: '交房租',
    dueDate: '2026-01-15T09:00:00',
    reminderTime: '2026-01-15T09:00:00',
    repeatType: 3,
  })
  const [{ id }] = await ask('task/list')
  await type(page, `/pages/todo/edit?id=${id}`)
  const told = top(page).getByText(/^下次提醒/)
  const before = await told.textContent()
  await top(page).getByLabel('每月第').getByRole('textbox').fill('28')
  // Tab leaves the field, which completes the change.
  await page.keyboard.press('Tab')
  // This waits until the text differs from the old one. Read any sooner, the next line could take
  // the old reminder for the new.
  await expect(told).not.toHaveText(String(before))
  const next = String(await told.textContent())
  await button(page, '保存').click()
  await type(page, `/pages/todo/detail?id=${id}`)
  await expect(top(page)).toContainText(next)
})

test('a rule for a day that has come runs at the start, not a minute later', async ({ page, server }) => {
  const { ask, make } = await signIn(page, server.address)
  // The Swedish locale writes a date as 2026-01-15 and in local time. toISOString() would give the
  // day in UTC, which is another one near midnight.
  await make('countdown', { title: '开学', targetDate: new Date().toLocaleDateString('sv-SE') })
  const actions = JSON.stringify([{ type: 'create_memo', config: { content: '今天开学' } }])
  const rule = { name: '开学', trigger: 'countdown_reached', actions, isEnabled: true }
  const token = await page.evaluate(() => JSON.parse(localStorage.getItem('token') ?? ''))
  const headers = { authorization: `Bearer ${token}` }
  const reply = await page.request.post('/api/tallora/automation-rule/create', { headers, data: rule })
  expect(await reply.json()).toMatchObject({ code: 0 })
  // Only the date is fixed: timers go on, so the app can still start and do its work.
  await page.clock.setFixedTime(new Date()) // no minute passes
  await start(page)
  await expect.poll(() => ask('memo/list')).toMatchObject([{ content: '今天开学' }])
})

test('whoever waits for a silent line can go back', async ({ page, server }) => {
  await signIn(page, server.address)
  await type(page, '/pages/user/dashboard-layout-editor')
  // A request that isn't GET is neither continued, answered nor aborted, so saving hangs for as
  // long as the page waits.
  await page.route('**/api/**', route => (route.request().method() === 'GET' ? route.continue() : undefined))
  await button(page, '保存布局').click()
  await expect(page.getByText('加载中')).toBeVisible()
  await button(page, '返回').click()
  await expect(page).not.toHaveURL(/layout-editor/)
  // The sign of loading must go together with the page that showed it, or it would lie over the
  // next one.
  await expect(page.getByText('加载中')).toBeHidden()
})
