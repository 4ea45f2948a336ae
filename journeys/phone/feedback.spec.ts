// What the phone says over all pages.
import { expect, test } from './fixture'

// Every test starts on memo/list with the entry page beneath it, so a back step that the phone
// failed to hold would show in the address.
test.beforeEach(async ({ page }) => {
  await page.goto('/')
  await page.evaluate(() => phone.push('/pages/memo/list'))
})

test('toast and loading indicator leave each other alone', async ({ page }) => {
  await page.clock.install()
  // pauseAt can only move forward, hence a moment one minute ahead. From then on timers run only
  // through runFor, which makes the durations below exact.
  await page.clock.pauseAt(Date.now() + 60_000)
  await page.evaluate(() => {
    phone.loading.show('加载中...', { mask: true })
    phone.toast('第一句')
    phone.toast('第二句', { duration: 2000 })
  })
  await expect(page.getByText('第一句')).toHaveCount(0)
  // The second toast lasts 2000 ms: at 1900 it must still stand, at 2100 it must be gone, while
  // the loading indicator has no end of its own.
  await page.clock.runFor(1900)
  await expect(page.getByText('第二句')).toBeVisible()
  await page.clock.runFor(200)
  await expect(page.getByText('第二句')).toBeHidden()
  await expect(page.getByText('加载中...')).toBeVisible()
  const row = page.getByRole('button', { name: '第 1 行', exact: true })
  // Probes a point 9 pixels inside the row's top left corner. Any other element found there, such
  // as the mask, means that a tap would not reach the row.
  const isCovered = () =>
    row.evaluate(el => {
      const { x, y } = el.getBoundingClientRect()
      return document.elementFromPoint(x + 9, y + 9) !== el
    })
  expect(await isCovered()).toBe(true)
  // The other way round from before: hiding the indicator must not take away a toast that was
  // shown just ahead of it.
  await page.evaluate(() => {
    phone.toast('第三句')
    phone.loading.hide()
  })
  await expect(page.getByText('加载中...')).toBeHidden()
  await expect(page.getByText('第三句')).toBeVisible()
  expect(await isCovered()).toBe(false)
})

test('questions wait for one another; buttons and Escape answer a dialog, nothing else', async ({ page }) => {
  // Not awaited here, because the promise settles only after all six questions are answered, which
  // the steps below do one at a time.
  const answers = page.evaluate(() =>
    Promise.all([
      phone.dialog({ title: '删除？', confirmText: '删除', danger: true }),
      phone.dialog({ title: '真的？' }),
      phone.ask({ title: '新名字', value: '旧', maxLength: 3 }),
      phone.ask({ title: '备注' }),
      phone.actionSheet(Array.from({ length: 40 }, (_, i) => `选项 ${i}`)),
      phone.actionSheet(['编辑']),
    ]),
  )
  const asked = page.getByRole('dialog')
  const press = (name: string) => asked.getByRole('button', { name, exact: true }).click()

  await expect(asked).toHaveCount(1)
  await expect(asked).toHaveAccessibleName('删除？')
  // Neither a click beside the dialog nor the back button may answer it or leave the page.
  await page.mouse.click(5, 5)
  await page.goBack()
  await expect(page).toHaveURL(/memo\/list$/)
  await page.keyboard.press('Tab')
  await expect(asked.getByRole('button', { name: '取消' })).toBeFocused()
  await asked.getByRole('button', { name: '删除' }).dblclick() // the next question is not answered with it
  await expect(asked).toHaveAccessibleName('真的？')
  await page.mouse.click(5, 5)
  await page.keyboard.press('Escape')
  await expect(asked.getByRole('textbox', { name: '新名字' })).toBeFocused()
  // End puts the caret behind 旧. With maxLength 3 only two of the five typed digits fit, which
  // gives 旧12.
  await page.keyboard.press('End')
  await page.keyboard.type('12345')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Escape')
  // The last of 40 options, counted from 0, so the answer is its index 39. The list has to scroll
  // for it to be reached.
  await press('选项 39')
  await expect(asked.getByRole('button', { name: '编辑' })).toBeVisible()
  await page.evaluate(() => history.back()) // closes a sheet
  // Promise.all keeps the order of the calls: confirmed, Escape on a dialog, entered text, Escape
  // on a text question, chosen index, and -1 for a sheet closed without a choice.
  expect(await answers).toEqual([true, false, '旧12', undefined, 39, -1])
  await expect(page).toHaveURL(/memo\/list$/)
  // With no question left, the page has to take clicks again.
  await page.getByRole('button', { name: '第 1 行', exact: true }).click()
  await expect(page).toHaveURL(/memo\/detail/)
})

test('a reminder that is tapped while something is asked opens after the answer', async ({ page }) => {
  const answer = page.evaluate(() => phone.dialog({ title: '删除？' }))
  const asked = page.getByRole('dialog')
  await expect(asked).toBeVisible()
  await page.evaluate(() => void (location.hash = '/pages/memo/detail?id=2'))
  // The address falls back to the page on show while the question is open. The detail page follows
  // after the answer, even though that is a refusal.
  await expect(page).toHaveURL(/memo\/list$/)
  await expect(asked).toBeVisible()
  await asked.getByRole('button', { name: '取消' }).click()
  expect(await answer).toBe(false)
  await expect(page).toHaveURL(/memo\/detail\?id=2$/)
})

test('on a locked phone nobody sees or answers what its owner was asked', async ({ page }) => {
  const asked = page.getByRole('dialog')
  // void keeps evaluate from waiting for an answer that this test never gives.
  await page.evaluate(() => void phone.dialog({ title: '删除？' }))
  await expect(asked).toBeVisible()
  await page.evaluate(() => phone.push('/pages/lock/unlock'))
  await expect(asked).toBeHidden()
  await page.locator('.page:visible').getByLabel('文字').fill('1234')
  await page.evaluate(() => {
    phone.release()
    return phone.back()
  })
  // The question was only hidden: it returns still unanswered once the lock page is gone.
  await expect(asked).toHaveAccessibleName('删除？')
})
