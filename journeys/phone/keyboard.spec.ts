// By keys alone, and beside the phone's own keyboard.
import { expect, test } from './fixture'

test('pictures are leafed through and closed by keys, and the focus returns', async ({ page }) => {
  await page.goto('/')
  const row = page.getByRole('button', { name: '第 1 行', exact: true })
  await row.focus()
  // The two pictures have opposite shapes, 3 to 1 and 1 to 3, so the ratio alone tells which one
  // is on show and that it is not distorted.
  await page.evaluate(() => {
    const draw = (width: number, height: number) => {
      const canvas = Object.assign(document.createElement('canvas'), { width, height })
      return canvas.toDataURL()
    }
    return phone.previewPictures([draw(300, 100), draw(100, 300)])
  })
  const preview = page.getByRole('dialog', { name: '查看图片' })
  const shape = (place: string) =>
    preview
      .locator('[aria-hidden=false] img')
      .evaluate((picture, place) => picture.getBoundingClientRect().toJSON()[place], place)
  // Polled, as the picture may still be loading or moving when first measured.
  await expect.poll(async () => (await shape('width')) / (await shape('height'))).toBeCloseTo(3)
  await page.keyboard.press('ArrowRight')
  await expect.poll(async () => (await shape('height')) / (await shape('width'))).toBeCloseTo(3)
  await expect(preview.getByRole('button', { name: '关闭' })).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(preview).toBeHidden()
  await expect(row).toBeFocused()
  // Escape closes the preview only; the page beneath stays where it was.
  await expect(page).toHaveURL(/index\/entry$/)
})

test('a keyboard that lies over the page leaves the app what is seen beside it', async ({ page }) => {
  await page.goto('/')
  const app = page.locator('#app')
  const whole = await app.boundingBox()
  // Stands in for a keyboard on the screen. An own property hides the browser's real height, and
  // deleting it brings that back. Neither raises an event, so resize is sent by hand. The height
  // goes in as an argument, since the function runs in the page and cannot see variables of the
  // test.
  const show = (height?: number) =>
    page.evaluate(height => {
      if (height) Object.defineProperty(visualViewport, 'height', { configurable: true, value: height })
      else Reflect.deleteProperty(visualViewport!, 'height')
      visualViewport!.dispatchEvent(new Event('resize'))
    }, height)
  await show(400)
  await expect.poll(() => app.boundingBox()).toMatchObject({ y: 0, height: 400 })
  await show()
  // Once the keyboard is gone, the app must regain exactly the box measured at the start.
  await expect.poll(() => app.boundingBox()).toEqual(whole)
})
