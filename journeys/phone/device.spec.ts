// What the device keeps, sends and shows.
import type { Page, WebSocketRoute } from '@playwright/test'
import { expect, test } from './fixture'

test('storage keeps the type of a value', async ({ page }) => {
  await page.goto('/')
  // Pairs that a careless encoding would mix up: '12' and 12, a list and a text that looks like
  // one, and the empty values 0, false, null and ''.
  const values = ['', 'text', '["looks like a list"]', '12', 12, 0, false, null, [1, '2'], { a: { b: [] } }]
  const kept = () => page.evaluate(() => phone.storage.keys().map(key => [key, phone.storage.get(key)]))
  await page.evaluate(values => {
    for (const [i, value] of values.entries()) phone.storage.set(String(i), value)
  }, values)
  // After a reload the values must come from the device and not from the memory of the page.
  await page.reload()
  expect(Object.fromEntries(await kept())).toEqual(Object.fromEntries(values.entries()))
  await page.evaluate(() => {
    phone.storage.remove('0')
    // Setting undefined removes the key, just as remove does, so two are missing below.
    phone.storage.set('1', undefined)
  })
  expect(await kept()).toHaveLength(values.length - 2)
  expect(await page.evaluate(() => phone.storage.get('0'))).toBeUndefined()
})

test('on a full device the caches give way, the largest first, and nothing else', async ({ page }) => {
  await page.goto('/')
  // Writes a value of so many thousand characters and answers the sorted keys. A write that throws
  // leaves the key 'failed', so the test sees the failure in the same list.
  const keep = (key: string, thousands: number) =>
    page.evaluate(
      ([key, thousands]) => {
        try {
          phone.storage.set(key, 'x'.repeat(thousands * 1000))
        } catch {
          phone.storage.set('failed', key)
        }
        return phone.storage.keys().sort()
      },
      [key, thousands] as const,
    )
  await keep('tallora-profile-settings-cache', 1500)
  await keep('tallora-memo-cache', 1000)
  await keep('tallora-todo-cache', 2000)
  // Local storage takes about five million characters. The three caches have 4.5 million, and the
  // queue would make it 6. Without the largest, of 2 million, it is 4, so the other two may stay.
  expect(await keep('queue', 1500)).toEqual(['queue', 'tallora-memo-cache', 'tallora-profile-settings-cache'])
  // The queue and the book alone would be 5.5 million, so giving up both caches wouldn't help
  // either. The write fails and they are still there.
  expect(await keep('book', 4000)).toEqual(['failed', 'queue', 'tallora-memo-cache', 'tallora-profile-settings-cache'])
})

test('what comes in quantity has room, keeps its type, and is written as a whole or not at all', async ({ page }) => {
  await page.addInitScript(() => {
    // Stands in for the browser's own answer and counts how often the app asks for lasting
    // storage: once, however many writes follow.
    StorageManager.prototype.persist = async () => Boolean(phone.log.push('to be kept'))
  })
  await page.goto('/')
  await page.evaluate(async () => {
    phone.storage.set('change:7:old', { title: '买菜' }) // as an earlier version of the app did
    // Nine characters fifty times over are 450 for each entry, and nearly five million in this one
    // value.
    const many = Array.from({ length: 11_000 }, (_, id) => ({ id, text: '一段普通长度的描述'.repeat(50) }))
    const both = phone.kept.write([['part:7:tasks:1', many]])
    await Promise.all([both, phone.kept.write([['own:7:backup', null]])])
    // neither of the first two, since the second can't be written; what goes with them at the same moment is kept
    const spoilt = phone.kept.write([
      ['own:7:backup', undefined],
      ['own:7:sum', 1n],
    ])
    // The batch with 1n is refused as a whole, so own:7:backup is still null afterwards although
    // its removal stood first. allSettled lets the test go on past that refusal.
    await Promise.allSettled([spoilt, phone.kept.write([['own:7:note', '']])])
  })
  expect((await page.evaluate(() => phone.log)).filter(line => line === 'to be kept')).toHaveLength(1)
  await page.reload()
  const found = await page.evaluate(async () => {
    const [tasks] = (await phone.kept.read('part:7:')).values()
    const rest = Object.fromEntries(await phone.kept.read('change:', 'own:7:'))
    // The old change was put into the small storage above. By now reading has brought it over, and
    // nothing is left behind there.
    return [Object(tasks).length, rest, phone.storage.keys()]
  })
  const others = { 'change:7:old': { title: '买菜' }, 'own:7:backup': null, 'own:7:note': '' }
  expect(found).toEqual([11_000, others, []])
})

test('without a database the small storage serves, and what stands there comes along later', async ({ page }) => {
  await page.addInitScript(() => {
    // This script runs at every load, and sessionStorage outlives a reload. Once the test puts
    // something there, the next load finds the real database.
    if (sessionStorage.length) return
    Object.defineProperty(window, 'indexedDB', {
      value: {
        open: () => {
          throw new DOMException('', 'SecurityError')
        },
      },
    })
  })
  await page.goto('/')
  // The order counts: the small storage is listed after the first answer is in, when whatever had
  // to move has moved.
  const keys = () => page.evaluate(async () => [await phone.kept.keys('change:'), phone.storage.keys()])
  await page.evaluate(() =>
    phone.kept.write([
      ['change:7:a', 1],
      ['change:7:b', 2],
    ]),
  )
  await page.evaluate(() => phone.kept.clear('change:7:b'))
  // Both lists agree, since without a database the kept values stand in the small storage itself.
  expect(await keys()).toEqual([['change:7:a'], ['change:7:a']])
  await page.evaluate(() => sessionStorage.setItem('later', '1'))
  await page.reload()
  expect(await keys()).toEqual([['change:7:a'], []])
})

/** Begins something in the database that never ends, as a page that was stopped in the middle of it. */
const hold = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<void>(begun => {
        // Opened without a version and without creating anything, so the app must have written to
        // this database before hold is called.
        const opening = indexedDB.open('tallora-kept')
        opening.onsuccess = () => {
          const texts = opening.result.transaction('texts', 'readwrite').objectStore('texts')
          const goOn = () => {
            // Each answer asks for the next, so the transaction always has a request underway and
            // can't complete. Being readwrite, it keeps other transactions on the same store
            // waiting.
            texts.get('').onsuccess = goOn
            begun()
          }
          goOn()
        }
      }),
  )

test('nobody waits for ever for the database: what is told as not kept is not there, what goes on is left alone', async ({
  page,
  context,
}) => {
  // The clock has to be in place before the page loads, so that the app's timers are made with it.
  await page.clock.install()
  await page.goto('/')
  await page.evaluate(() => phone.kept.write([['own:7:first', 1]]))
  const stuck = await context.newPage()
  await stuck.goto('/')
  await hold(stuck)
  // Not awaited yet: both calls wait behind the stuck page and end when the clock is moved on.
  const ends = page.evaluate(() =>
    Promise.allSettled([phone.kept.write([['own:7:lost', 1]]), phone.kept.get('own:7:first')]),
  )
  // Moved second by second, which gives promises between two timers a chance to go on.
  for (let second = 0; second < 30; second++) await page.clock.runFor(1000)
  expect((await ends).map(({ status }) => status)).toEqual(['rejected', 'rejected'])
  await stuck.close()
  // The way is free now, but a write that was reported as failed must not turn up late.
  expect(await page.evaluate(() => phone.kept.keys('own:7:'))).toEqual(['own:7:first'])

  const long = page.evaluate(() =>
    phone.kept.change('own:7:first', function* () {
      // Replaces whatever the log held, so a generator that is run again would begin its log again
      // too.
      phone.log.splice(0, Infinity, 'begun')
      for (let i = 0; i < 50_000; i++) yield [`part:7:${i}`, i]
      phone.log.push('written')
    }),
  )
  await page.waitForFunction(() => phone.log[0] === 'begun')
  // The same thirty seconds pass as above, but here the writing makes progress and must not be
  // broken off.
  for (let second = 0; second < 30; second++) await page.clock.runFor(1000)
  await long
  expect(await page.evaluate(() => phone.log)).toEqual(['begun', 'written'])
})

test('a page that is left holds up no other, and what it was writing is there once', async ({ page, context }) => {
  await page.goto('/')
  const next = await context.newPage()
  await next.goto('/')
  await page.evaluate(async () => {
    await phone.kept.write([['own:7:draft', '买']])
    // Adds one to what is there. Done twice, it would leave 2, and the test expects 1 in the end.
    const count = (present: unknown): [string, unknown][] => [['own:7:count', Number(present ?? 0) + 1]]
    const writes = [
      phone.kept.change('own:7:count', count),
      phone.kept.write([['change:7:a', 1]]),
      phone.kept.clear('own:7:draft'),
    ]
    // None of the three writes was awaited, so the page is left while they are underway.
    dispatchEvent(new Event('pagehide'))
    writes.push(phone.kept.write([['change:7:b', 2]])) // a form hears only now that it is left
    // Not awaited, since the writes are through only after the page is shown again. unshift puts
    // the line first, where the test looks for it.
    void Promise.all(writes).then(() => phone.log.unshift('all written'))
  })
  const read = (page: Page) => page.evaluate(async () => [...(await phone.kept.read('change:', 'own:'))])
  const written = [
    ['change:7:a', 1],
    ['change:7:b', 2],
  ]
  // The other page finds both changes and no draft. The count isn't there yet; it appears after
  // the first page has come back.
  expect(await read(next)).toEqual(written)
  await next.evaluate(() => phone.kept.clear('change:7:a')) // the server has it by now
  await page.evaluate(() => dispatchEvent(new Event('pageshow')))
  await page.waitForFunction(() => phone.log[0] === 'all written')
  // The change that the other page cleared must not return when the first page goes on with its
  // writes.
  expect(await read(page)).toEqual([written[1], ['own:7:count', 1]])
})

test('a browser that keeps nothing still runs the app', async ({ page }) => {
  await page.addInitScript(() =>
    Object.defineProperty(window, 'localStorage', {
      // Throws as soon as the property is touched, so even looking whether there is a storage has
      // to be guarded.
      get() {
        throw new DOMException('', 'SecurityError')
      },
    }),
  )
  await page.goto('/')
  expect(
    await page.evaluate(() => {
      phone.storage.set('a', [1])
      return [phone.storage.get('a'), phone.storage.keys(), phone.storage.size()]
    }),
  ).toEqual([[1], ['a'], 8])
})

test('who asks is told when the network goes and returns', async ({ page }) => {
  await page.goto('/')
  await page.evaluate(() => {
    phone.onNetworkChange(type => phone.log.push(`first ${type}`))
    // Leaves in the middle of its own call. The third listener must still hear the same news, and
    // this one must not hear the next.
    const leave = phone.onNetworkChange(type => {
      phone.log.push(`second ${type}`)
      leave()
    })
    phone.onNetworkChange(type => phone.log.push(`third ${type}`))
    // Drops what may have been said on subscribing, so the log holds just the two changes below.
    phone.log.splice(0)
  })
  await page.context().setOffline(true)
  expect(await page.evaluate(() => phone.networkType())).toBe('none')
  await page.context().setOffline(false)
  expect(await page.evaluate(() => phone.networkType())).not.toBe('none')
  // What kind of network the machine reports differs, so the kinds become one word before the
  // comparison.
  const heard = (await page.evaluate(() => phone.log)).map(line => line.replace(/wifi|cellular|unknown/, 'some'))
  expect(heard).toEqual(['first none', 'second none', 'third none', 'first some', 'third some'])
})

test('a socket is open while the app is in front; where nobody answers, it is tried less and less often', async ({
  page,
}) => {
  let tries = 0
  let isThere = false
  const open = new Set<WebSocketRoute>()
  await page.routeWebSocket('**/line', async socket => {
    tries++
    // Turned away at once but counted, so tries shows how often the app came.
    if (!isThere) return socket.close()
    open.add(socket)
    socket.onClose(() => open.delete(socket))
    socket.onMessage(message => socket.send(`${message}!`))
  })
  await page.clock.install()
  await page.goto('/')
  await page.evaluate(() =>
    phone.keepSocket('/line', {
      greeting: async () => 'hello',
      heard: text => phone.log.push(text),
      // The state stands in place 0 and is overwritten there; what is heard is added behind it.
      stands: isOpen => Object.assign(phone.log, { 0: isOpen ? 'open' : 'closed' }),
    })(),
  )
  for (let second = 0; second < 60; second++) await page.clock.runFor(1000)
  // A steady try each second would come to about sixty. Waits that double from one second would
  // give six, at 0, 1, 3, 7, 15 and 31 seconds.
  expect(tries).toBeGreaterThan(3)
  expect(tries).toBeLessThan(10)

  isThere = true
  await page.context().setOffline(true)
  await page.context().setOffline(false)
  // The server adds the exclamation mark, so this line proves that the greeting went out and an
  // answer came back.
  await expect.poll(() => page.evaluate(() => phone.log.includes('hello!'))).toBe(true)
  expect(open.size).toBe(1)
  const state = () => page.evaluate(() => phone.log[0])
  expect(await state()).toBe('open')
  const show = (isHidden: boolean) =>
    page.evaluate(isHidden => {
      Object.defineProperty(document, 'hidden', { value: isHidden, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }, isHidden)
  await show(true)
  await expect.poll(() => open.size).toBe(0)
  expect(await state()).toBe('closed')
  await show(false)
  await expect.poll(() => open.size).toBe(1)
})

test('a picked photo is scaled down, shown, drawn and sent', async ({ page }) => {
  await page.addInitScript(() => {
    const { click } = HTMLInputElement.prototype
    // An input that isn't part of the page opens no chooser here, so the app has to attach it
    // before it clicks.
    HTMLInputElement.prototype.click = function () {
      if (this.isConnected) click.call(this) // a phone throws away any other one before the user has chosen
    }
  })
  await page.goto('/')
  const large = await page.evaluate(async () => {
    const canvas = document.createElement('canvas')
    phone.context2d(canvas, 3000, 2000, 1).fillRect(0, 0, 10, 10)
    return canvas.toDataURL('image/png').split(',')[1] ?? ''
  })
  const chosen = page.waitForEvent('filechooser')
  const picked = page.evaluate(() => phone.pickPictures({ count: 2 }))
  const photo = { name: 'photo.png', mimeType: 'image/png', buffer: Buffer.from(large, 'base64') }
  const note = { name: 'note.txt', mimeType: 'text/plain', buffer: Buffer.from('no picture') }
  await (await chosen).setFiles([note, photo])
  const paths = await picked
  // Two files were allowed and two came, but the text file is no picture and is left out.
  expect(paths).toHaveLength(1)
  // From 3000 by 2000 the longer side comes down to 1600; the other is 2000 × 1600 / 3000 =
  // 1066.7, rounded to 1067.
  expect(await page.evaluate(([path = '']) => phone.pictureInfo(path), paths)).toMatchObject({
    width: 1600,
    height: 1067,
  })
  await expect(page.evaluate(() => phone.savePicture('/no-such-picture.png'))).rejects.toThrow('No picture')

  await page.evaluate(paths => phone.previewPictures(paths), paths)
  const preview = page.getByRole('dialog', { name: '查看图片' })
  await expect(preview.locator('img')).toBeVisible()
  await page.evaluate(() => phone.push('/pages/memo/list'))
  await page.goBack()
  // Going back once closes the preview and leaves the page that was pushed while it stood open.
  await expect(preview).toBeHidden()
  await expect(page).toHaveURL(/memo\/list/)

  const sent = page.waitForRequest('**/upload')
  await page.route('**/upload', route => route.fulfill({ status: 413, body: '太大' }))
  const answer = await page.evaluate(
    ([file = '']) => phone.upload({ url: '/upload', file, name: 'file', fields: { directory: 'diary' } }),
    paths,
  )
  // A refusal by the server is an answer too: the upload resolves with its status and text and
  // doesn't throw.
  expect(answer).toEqual({ status: 413, body: '太大' })
  // In latin1 each byte is one character, so the expressions can search a body that is partly a
  // picture.
  const body = (await sent).postDataBuffer()?.toString('latin1') ?? ''
  expect(body).toMatch(/name="directory"\r\n\r\ndiary\r\n/)
  expect(body).toMatch(/name="file"; filename="file.jpeg"\r\nContent-Type: image\/jpeg/)
})

test('whoever comes back without a choice can pick again', async ({ page }) => {
  await page.goto('/')
  // The second round shows that the first, which was cancelled, left nothing in the way.
  for (let time = 0; time < 2; time++) {
    const chosen = page.waitForEvent('filechooser')
    const picked = page.evaluate(() => phone.pickPictures())
    await (await chosen).element().dispatchEvent('cancel')
    expect(await picked).toEqual([])
  }
  await expect(page.locator('input[type=file]')).toHaveCount(0)
})

test('tunes play by themselves after a tap, and after the next one when the app was away', async ({ page }) => {
  await page.addInitScript(() => {
    let isTap = false
    // Listens in the capture phase, so isTap is set before the app's own click handlers run; the
    // timer takes it back once they are done.
    addEventListener(
      'click',
      () => {
        isTap = true
        setTimeout(() => {
          isTap = false
        })
      },
      true,
    )
    const allowed = new Set<BaseAudioContext>()
    // Coming back from elsewhere costs every context its permission, so an earlier tap is not
    // enough.
    document.addEventListener('visibilitychange', () => allowed.clear())
    const { resume } = AudioContext.prototype
    AudioContext.prototype.resume = async function () {
      if (isTap) allowed.add(this)
      if (allowed.has(this)) return resume.call(this)
    }
    const { start } = OscillatorNode.prototype
    OscillatorNode.prototype.start = function (when) {
      // Notes for each tone whether it could be heard at the moment it was started.
      phone.log.push(allowed.has(this.context) ? 'heard' : 'silent')
      start.call(this, when)
    }
  })
  await page.goto('/')
  const ring = () =>
    page.evaluate(async () => {
      phone.log.splice(0)
      await new Promise(resolve => setTimeout(resolve, 10))
      phone.ring('chime')
      return phone.log
    })
  // Before the first tap nothing may even be started; a tone without permission would have left
  // 'silent' here.
  expect(await ring()).toEqual([])
  await page.getByRole('heading').click()
  expect(await ring()).toEqual(['heard'])
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await page.getByRole('heading').click()
  expect(await ring()).toEqual(['heard'])
})

test('a transfer without an answer ends', async ({ page }) => {
  await page.goto('/')
  // The handler neither answers nor aborts, so the request stays open until the app's own limit of
  // 200 milliseconds.
  await page.route('**/silence', () => {})
  const ends = await page.evaluate(() =>
    Promise.allSettled([
      phone.upload({ url: '/silence', file: 'data:text/plain,a', name: 'file', timeout: 200 }),
      phone.download({ url: '/silence', timeout: 200 }),
    ]),
  )
  expect(ends.map(({ status }) => status)).toEqual(['rejected', 'rejected'])
})

test('texts can be copied without a secure address', async ({ page }) => {
  await page.addInitScript(() => Object.defineProperty(navigator, 'clipboard', { value: undefined }))
  await page.goto('/')
  const field = page.getByLabel('文字')
  // Browsers may allow copying only shortly after the user did something, so there is a tap first.
  await page.getByRole('heading').click()
  await page.evaluate(() => phone.copy('邀请码 123'))
  await field.focus()
  // Pasted by keyboard, so the text has to come from the real clipboard and not from a variable of
  // the app.
  await page.keyboard.press('ControlOrMeta+V')
  await expect(field).toHaveValue('邀请码 123')
})
