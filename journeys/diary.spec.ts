// A diary with pictures and recordings, kept with and without a network, and read on another phone.
import type { Page } from '@playwright/test'
import { addDays } from '#core/date'
import { button, dialog, expect, installed, keep, seeToast, signIn, start, test, top, type } from './fixture'

/** In place of a microphone: a tone. */
const hum = () => {
  // The function is handed to addInitScript, which runs its source in the page before the app's
  // own scripts. It can therefore use nothing from this module, and a page that has already loaded
  // doesn't get it until its next load.
  navigator.mediaDevices.getUserMedia = async () => {
    const context = new AudioContext()
    const tone = context.createOscillator()
    // connect returns the node it was given but is typed as a plain AudioNode, hence the cast; the
    // destination's stream is what the app records.
    const { stream } = tone.connect(context.createMediaStreamDestination()) as MediaStreamAudioDestinationNode
    tone.start()
    return stream
  }
}
/**
 * Name and type come from here; addPicture spreads this object and puts real bytes in place of the
 * empty buffer.
 */
const picture = { name: 'a.png', mimeType: 'image/png', buffer: Buffer.alloc(0) }

/**
 * A crop of the page itself serves as a valid PNG, so no image file has to lie beside the tests.
 */
async function addPicture(page: Page) {
  const png = await page.screenshot({ clip: { x: 0, y: 0, width: 40, height: 40 } })
  // The wait starts before the click and is awaited after it, since a chooser that opened in
  // between would otherwise be missed.
  const chosen = page.waitForEvent('filechooser')
  await button(page, /添加图片/).click()
  await (await chosen).setFiles({ ...picture, buffer: png })
  await expect(button(page, '查看图片1')).toBeVisible()
}
/**
 * Needs `hum` installed before the page was loaded, or the app would ask for a real microphone.
 */
async function say(page: Page) {
  await button(page, /语音日记/).click()
  // Stopping waits until the counter shows 00:01 to 00:09. A recording stopped at 00:00 could fail
  // the length check in expectWhole, which wants at least one second.
  await expect(dialog(page, '录音')).toContainText(/00:0[1-9]/)
  await dialog(page, '录音').getByRole('button').click()
  await page.getByRole('button', { name: '确认添加' }).click()
}
/** Every picture is drawn, and every recording plays as long as it was. */
async function expectWhole(page: Page) {
  // An image that is still loading or broken has a naturalWidth of 0, so a visible but empty frame
  // doesn't pass. The expected width belongs to the clip taken in addPicture: change one and the
  // other must follow.
  const image = button(page, '查看图片1').locator('img')
  await expect.poll(() => image.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(105)
  await button(page, '播放').click()
  // The figure after the slash is the total length, 1 to 9 seconds; a recording that came back
  // without its length, as 0:00, fails.
  await expect(top(page)).toContainText(/0:0\d \/ 0:0[1-9]/)
}

test('an entry written in a tunnel keeps its picture and its sound, on this phone and on the next', async ({
  page,
  server,
  context,
  browser,
}) => {
  // Comes before signIn, because that is what loads the app, and init scripts reach just the
  // documents loaded after them.
  await page.addInitScript(hum)
  const { ask } = await signIn(page, server.address)
  // Without a ready service worker the offline start below would find no app to load.
  await installed(page)
  await type(page, '/pages/diary/edit')
  await expect(button(page, '保存')).toBeVisible()

  await context.setOffline(true)
  await addPicture(page)
  await say(page)
  await top(page).getByPlaceholder('记录今天的想法...').fill('隧道里很黑')
  await button(page, '感动').click()
  // The double click must not make two entries; the poll of diary/list below sees to that, as
  // toMatchObject wants an array of the same length.
  await button(page, '保存').dblclick()
  await expect(page).toHaveURL(/diary\/list$/)

  // start goes through about:blank, so nothing in the app's memory survives: text, picture and
  // sound have to come from the device's storage.
  await start(page, '/#/pages/diary/timeline')
  await top(page).getByText('隧道里很黑').click()
  await expectWhole(page)
  await expect(top(page)).toContainText('待同步')

  await context.setOffline(false)
  // A path on the server, in contrast to whatever stood for the files while there was no network.
  // Both the picture and the recording must have been uploaded and the entry must point to them.
  const address = expect.stringMatching(/^\/api\/infra\/file\//)
  await expect
    .poll(() => ask('diary/list'))
    .toMatchObject([{ content: '隧道里很黑', mood: 5, imageUrls: address, voiceMemos: [{ path: address }] }])
  await expectWhole(page)

  // A new context shares no storage with the first, so all that it shows of the entry has come
  // from the server.
  const next = await browser.newContext({ baseURL: server.address })
  const other = await next.newPage()
  await other.goto('/')
  const names = ['token', 'refresh-token', 'token-expire-time', 'user-id']
  // The app stores its values as JSON and `keep` stringifies again, so they are parsed here first;
  // otherwise the token would arrive with quotes inside it. A missing key becomes an empty string.
  await keep(
    other,
    await page.evaluate(
      names => Object.fromEntries(names.map(name => [name, JSON.parse(localStorage.getItem(name) ?? '""')])),
      names,
    ),
  )
  await start(other, '/#/pages/tallora/diary')
  await top(other).getByText('隧道里很黑').click()
  await expectWhole(other)
  await next.close()

  // in the next tunnel, too
  await context.setOffline(true)
  await start(page, '/#/pages/diary/timeline')
  await top(page).getByText('隧道里很黑').click()
  await expectWhole(page)
})

/** What the phone has kept of forms that aren't saved. */
const unsaved = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<string>(resolve => {
        const opening = indexedDB.open('tallora-kept')
        opening.onsuccess = () => {
          // The range takes the keys that begin with "own:", because "~" sorts after all ASCII
          // letters and digits.
          const all = opening.result
            .transaction('texts')
            .objectStore('texts')
            .getAll(IDBKeyRange.bound('own:', 'own:~'))
          // The texts are joined into one string, so callers test with toContain; an empty range
          // gives an empty string.
          all.onsuccess = () => resolve(all.result.join())
        }
      }),
  )

test('a killed app opens with the half-written entry, which joins the one that the day has got meanwhile', async ({
  page,
  server,
  context,
}) => {
  // Added to this page and not to the context: the page opened after the kill has no tone, and
  // needs none, since it just plays what was recorded.
  await page.addInitScript(hum)
  const { ask, make } = await signIn(page, server.address)
  await type(page, '/pages/diary/edit')
  await addPicture(page)
  await say(page)
  await button(page, '感动').click()
  await top(page).getByPlaceholder('记录今天的想法...').fill('晚上又下雨')
  // page.close waits for nothing, unlike `start` and the fixture's reload, so the draft must be
  // seen in the database before the page goes.
  await expect.poll(() => unsaved(page)).toContain('晚上又下雨')
  await page.close()
  // The entry goes straight to the server, as if from another device. Requests made through
  // page.request belong to the context, so `make` and `ask` still work although the page is
  // closed.
  await make('diary', { content: '早上出太阳', mood: 2 })

  const next = await context.newPage()
  await next.goto('/#/pages/diary/edit')
  await next.getByRole('button', { name: '继续编辑' }).click()
  await expect(top(next).getByPlaceholder('记录今天的想法...')).toHaveValue('晚上又下雨')
  await expect(button(next, '感动')).toHaveAttribute('aria-pressed', 'true')
  await expectWhole(next)
  await button(next, '保存').click()
  await next.getByRole('button', { name: '加进去' }).click()
  await expect(next).toHaveURL(/diary\/list$/)
  const address = expect.stringMatching(/^\/api\/infra\/file\//)
  // The day's existing entry leads: its text comes first, then a blank line, then the draft. Its
  // mood 2 stays, although the draft had 感动 pressed.
  const whole = { content: '早上出太阳\n\n晚上又下雨', mood: 2, imageUrls: address, voiceMemos: [{ path: address }] }
  await expect.poll(() => ask('diary/list')).toMatchObject([whole])
  await expect.poll(() => unsaved(next)).not.toContain('晚上又下雨')
})

test('a day keeps one entry on every page, with one face, and stays where it belongs', async ({ page, server }) => {
  // 8 characters 20 times over, 160 in all.
  const heard = '高架上一动不动。'.repeat(20)
  const reply = { code: 0, msg: '', data: { text: heard } }
  await page.route('**/speech-to-text', route => route.fulfill({ json: reply }))
  await page.addInitScript(hum)
  const { ask } = await signIn(page, server.address)
  const entries = () => ask('diary/list')
  await type(page, '/pages/diary/list')
  await button(page, '写日记').click()
  await dialog(page).getByRole('button', { name: '保存' }).click()
  await seeToast(page, '请先写点内容')
  await dialog(page).getByRole('button', { name: '😠' }).click()
  await dialog(page).getByPlaceholder('今天发生了什么...').fill('堵车')
  await dialog(page).getByRole('button', { name: '保存' }).dblclick()
  await expect(dialog(page)).toBeHidden()
  // Kept for the end of the test, which checks that the same row is still there, with its date and
  // its time of creation.
  const [{ id, diaryDate, createTime }] = await entries()

  // the same day, from each page that writes
  await button(page, '写日记').click()
  await expect(dialog(page).getByPlaceholder('今天发生了什么...')).toHaveValue('堵车')
  await dialog(page).getByRole('button', { name: '关闭' }).click()
  await type(page, '/pages/tallora/diary-edit')
  await expect(top(page).getByPlaceholder('记录今天的点点滴滴...')).toHaveValue('堵车')
  await expect(button(page, '😠')).toHaveAttribute('aria-pressed', 'true')
  await type(page, '/pages/diary/edit')
  const content = top(page).getByPlaceholder('记录今天的想法...')
  await expect(content).toHaveValue('堵车')
  await say(page) // what was heard appears bit by bit, and is added whole
  await expect(content).toHaveValue(`堵车\n\n${heard}`)
  await content.fill('堵车两小时')
  await button(page, '保存').click()
  await expect(page).toHaveURL(/diary\/list$/)
  // One entry with the old id: the edit page has updated it and added none. Mood 7 is still the 😠
  // chosen in the dialog, which the later pages left alone.
  expect(await entries()).toMatchObject([{ id, content: '堵车两小时', title: '堵车两小时', mood: 7 }])

  // a neighbour in the same month: the wheel shows it
  const otherDay = addDays(diaryDate, diaryDate.endsWith('-01') ? 1 : -1)
  await type(page, `/pages/tallora/diary-edit?date=${otherDay}`)
  await top(page).getByPlaceholder('记录今天的点点滴滴...').fill('在家')
  await button(page, '保存日记').click()
  await expect(top(page)).toContainText('最近日记')
  await type(page, '/pages/diary/timeline')
  await expect(top(page)).toContainText(/😄 兴奋.*在家/)

  await top(page).getByText('堵车两小时').click()
  await expect(top(page)).toContainText('😠 生气')
  await button(page, '编辑').click()
  await button(page, /年/).click()
  // For 2026-03-05 slice(8) gives "05" and Number makes it 5, as the wheel writes it. Without
  // `exact`, "5日" would match 15日 and 25日 too.
  await dialog(page)
    .getByText(`${Number(otherDay.slice(8))}日`, { exact: true })
    .click()
  await dialog(page).getByRole('button', { name: '确定' }).click()
  await seeToast(page, '该日期已有日记')
  const kept = await entries()
  expect(kept).toHaveLength(2)
  // The refused move has left the first entry on its own day.
  expect(kept).toContainEqual(expect.objectContaining({ id, diaryDate, createTime }))
})
