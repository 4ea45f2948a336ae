// A sheet stands open in a pocket while another device writes: what was changed here goes over that, and nothing else.
import type { Page } from '@playwright/test'
import { toDateString } from '#core/date'
import { dialog, expect, signIn, test, top, type } from './fixture'

const today = toDateString(new Date())
/**
 * In each entry record is what both devices start from, write changes one field in the open sheet,
 * and there is what the other device changes meanwhile. both is the sum of the two: a sheet that
 * sent its whole record would put the old content or title back, and the test would fail.
 */
const sheets = [
  {
    address: '/pages/memo/list',
    kind: 'memo',
    record: { title: '会议', content: '旧的' },
    open: (page: Page) => top(page).getByText('会议').click(),
    write: (page: Page) => dialog(page).getByPlaceholder('标题').fill('季度会议'),
    save: '完成',
    there: { content: '新的' },
    both: { title: '季度会议', content: '新的' },
  },
  {
    address: '/pages/diary/list',
    kind: 'diary',
    record: { diaryDate: today, content: '旧的' },
    async open(page: Page) {
      await top(page).getByText('旧的').click()
      await dialog(page).getByRole('button', { name: '编辑' }).click()
    },
    write: (page: Page) => dialog(page).getByRole('button', { name: '😠' }).click(),
    save: '保存',
    there: { content: '新的' },
    both: { content: '新的', mood: 7 },
  },
  {
    address: '/pages/index/schedule',
    kind: 'task',
    record: { title: '交房租', dueDate: `${today}T15:00:00` },
    open: (page: Page) => top(page).getByText('交房租').click(),
    write: (page: Page) => dialog(page).locator('textarea').last().fill('带现金'),
    save: '保存',
    there: { title: '交下个月的房租' },
    both: { title: '交下个月的房租', description: '带现金' },
  },
]

/** The phone is taken out again after a minute: the page asks for its list anew. */
async function pocket(page: Page, kind: string) {
  // Listening begins before the events below, since the answer might otherwise be there before
  // anyone waits for it.
  const told = page.waitForResponse(reply => reply.url().includes(`/${kind}/list`))
  await page.evaluate(() => {
    const { now } = Date
    // The clock in place is the one wrapped, so minutes add up: after the second call the page is
    // two minutes ahead.
    Date.now = () => now() + 60_000
  })
  for (const hidden of [true, false])
    await page.evaluate(hidden => {
      // configurable is needed because the same property is defined again when the page is shown,
      // and at the next call.
      Object.defineProperty(document, 'hidden', { configurable: true, value: hidden })
      document.dispatchEvent(new Event('visibilitychange'))
    }, hidden)
  await told
}

for (const { address, kind, record, open, write, save, there, both } of sheets)
  test(`${address} keeps what another device wrote`, async ({ page, server }) => {
    const { ask } = await signIn(page, server.address)
    const token = await page.evaluate(() => JSON.parse(localStorage.getItem('token') ?? ''))
    const headers = { authorization: `Bearer ${token}` }
    const reply = await page.request.post(`/api/tallora/${kind}/create`, { data: record, headers })
    const { data: id } = await reply.json()
    await type(page, address)
    // The record was made past the app, so the list has to be fetched anew before there is
    // anything to tap.
    await pocket(page, kind)
    await open(page)

    await page.request.put(`/api/tallora/${kind}/update`, { data: { id, ...there }, headers })
    // Now the sheet is open: the new list arrives under it before the user writes and saves.
    await pocket(page, kind)
    await write(page)
    await dialog(page).getByRole('button', { name: save }).click()
    await expect(dialog(page)).toBeHidden()
    await expect.poll(() => ask(`${kind}/list`)).toMatchObject([both])
  })
