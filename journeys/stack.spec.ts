// The phone's page stack, as a person and the app above it use it.
import type { Page } from '@playwright/test'
import { hide, start, top, type } from './fixture'
import { expect, test } from './phone/fixture'

const input = (page: Page) => top(page).getByLabel('文字')

/** The stack, the address and the screen tell the same. */
async function expectOpen(page: Page, ...names: string[]) {
  // The heading is the last part of the route: 'memo/detail' must show 'detail'. This fits only a
  // top page opened without a query, because a name given there changes the heading, and the
  // address is compared up to its end.
  const last = names.at(-1) ?? ''
  await expect(top(page).locator('h1')).toHaveText(last.split('/').at(-1) ?? '')
  await expect(page).toHaveURL(new RegExp(`#/pages/${last}$`))
  // Asked once, with no retry, so it comes after the two checks that wait for the page to arrive.
  expect(await page.evaluate(() => phone.pages().map(({ route }) => route.replace('pages/', '')))).toEqual(names)
}
/** What the pages reported since the last question. */
const log = (page: Page) => page.evaluate(() => phone.log.splice(0))

test('pages open on top of one another, the lower ones stay as they were left', async ({ page }) => {
  await page.goto('/')
  await expectOpen(page, 'index/entry')
  await page.evaluate(() => phone.switchTab('/pages/tab/one'))
  await input(page).fill('写到一半')
  await page.evaluate(() => phone.push('/pages/memo/list'))
  await page.evaluate(() => phone.push('/pages/memo/detail'))
  await expectOpen(page, 'tab/one', 'memo/list', 'memo/detail')
  // Only the topmost page is replaced; the two beneath it stay.
  await page.evaluate(() => phone.redirect('/pages/index/entry'))
  await expectOpen(page, 'tab/one', 'memo/list', 'index/entry')
  // Nine steps are more than there are pages, and going back stops at the lowest one.
  await page.evaluate(() => phone.back(9))
  await expectOpen(page, 'tab/one')
  await page.evaluate(() => phone.push('/pages/memo/list?once=1')) // closes itself when it is shown again
  await page.evaluate(() => phone.push('/pages/memo/detail'))
  await page.evaluate(() => phone.back())
  await expectOpen(page, 'tab/one')
  // The text typed at the start is still there after all these moves, so the tab page was never
  // built anew.
  await expect(input(page)).toHaveValue('写到一半')
})

test('tab pages are made once and kept, until a relaunch', async ({ page }) => {
  await page.goto('/#/pages/tab/one')
  await input(page).fill('留着')
  await page.evaluate(() => phone.push('/pages/memo/list'))
  await page.evaluate(() => phone.switchTab('/pages/tab/two'))
  await expectOpen(page, 'tab/two')
  // Two pages are left, the two tabs: the list that lay on the first tab was closed by the switch.
  await expect(page.locator('.page')).toHaveCount(2)
  await page.evaluate(() => phone.switchTab('/pages/tab/one'))
  await expectOpen(page, 'tab/one')
  await expect(input(page)).toHaveValue('留着')
  // A relaunch to the very same address still makes a new page, hence the empty field and the
  // single page left.
  await page.evaluate(() => phone.relaunch('/pages/tab/one'))
  await expectOpen(page, 'tab/one')
  await expect(input(page)).toHaveValue('')
  await expect(page.locator('.page')).toHaveCount(1)
})

test('moves that lead nowhere are refused and change nothing', async ({ page }) => {
  await page.goto('/#/pages/memo/list')
  await expectOpen(page, 'memo/list')
  // In order: an unknown page, a path without its leading slash, a tab page pushed, a tab page by
  // redirect, a relaunch to an unknown page, a switch to a page that is no tab, and a step back
  // with nothing beneath. `allSettled` gathers the refusals, where `all` would end at the first.
  const ends = await page.evaluate(() =>
    Promise.allSettled([
      phone.push('/pages/memo/unknown'),
      phone.push('pages/memo/detail'),
      phone.push('/pages/tab/one'),
      phone.redirect('/pages/tab/one'),
      phone.relaunch('/pages/memo/unknown'),
      phone.switchTab('/pages/memo/detail'),
      phone.back(),
    ]),
  )
  expect(ends.map(({ status }) => status)).toEqual(Array(7).fill('rejected'))
  await expectOpen(page, 'memo/list')
})

test('a page that was left is closed, whatever opens at once after it', async ({ page }) => {
  await page.goto('/#/pages/tab/one')
  await page.evaluate(() => phone.push('/pages/memo/list'))
  await page.evaluate(() => phone.push('/pages/memo/detail'))
  // The second move starts before the first has finished, and has to count from its result:
  // 'memo/detail' closes, and the sign-in page opens on the list instead of on the page just left.
  await page.evaluate(() => Promise.all([phone.back(), phone.push('/pages/auth/login')]))
  await expectOpen(page, 'tab/one', 'memo/list', 'auth/login')
  // The same with a redirect: the sign-in page closes first, so it is the list that gets replaced,
  // and two pages remain.
  await page.evaluate(() => Promise.all([phone.back(), phone.redirect('/pages/memo/detail')]))
  await expectOpen(page, 'tab/one', 'memo/detail')
})

test('the browser: back, forward, reload, links from outside', async ({ page }) => {
  // At the start there is no page to stay on, so an unknown address leads to the entry.
  await page.goto('/#/pages/no/such-page')
  await expectOpen(page, 'index/entry')
  await start(page, '/#/pages/memo/list')
  await page.evaluate(() => phone.push('/pages/memo/detail'))
  await page.goBack()
  await expectOpen(page, 'memo/list')
  await page.goForward()
  await expectOpen(page, 'memo/list', 'memo/detail')
  await page.reload()
  // The lower page is restored as well, not only the one named in the address.
  await expectOpen(page, 'memo/list', 'memo/detail')
  await type(page, '/pages/index/entry')
  await expectOpen(page, 'memo/list', 'memo/detail', 'index/entry')
  // With pages open, an unknown address changes nothing. The two steps back that follow lead from
  // the third page to the first, so it has left no extra step in the browser's history either.
  await type(page, '/pages/no/such-page')
  await expectOpen(page, 'memo/list', 'memo/detail', 'index/entry')
  await page.goBack()
  await page.goBack()
  await expectOpen(page, 'memo/list')
  await page.evaluate(() => phone.push('/pages/memo/detail'))
  // A typed tab address clears the stack as a switch of tabs does. The pages beneath must be gone
  // from the history too, since a single step back leaves the app.
  await type(page, '/pages/tab/two')
  await expectOpen(page, 'tab/two')
  await page.goBack()
  await expect(page).toHaveURL('about:blank')
})

test('going back closes what lies over a page, one after the other, and then leaves the page', async ({ page }) => {
  await start(page, '/#/pages/tab/one')
  await expectOpen(page, 'tab/one')
  // Lays something over the page. `phone.cover` returns the function that takes it away, and calls
  // the given one when the user goes back. That happens later, when `uncover` already has its
  // value. With `isClosable` false it is asked, but stays.
  const open = (name: string, isClosable = true) =>
    page.evaluate(
      ([name, isClosable]) => {
        const uncover = phone.cover(() => {
          phone.log.push(`${name} asked`)
          if (isClosable) uncover()
        })
      },
      [name, isClosable] as const,
    )
  // Empties the whole log, so each call tells only who was asked since the last one.
  const asked = () => page.evaluate(() => phone.log.splice(0).filter(entry => entry.endsWith('asked')))
  // The number of covers is kept in the history entry; where it is absent, it counts as none.
  const covers = (count: number) => expect.poll(() => page.evaluate(() => history.state.covers ?? 0)).toBe(count)
  await open('sheet')
  await open('picker')
  await covers(2)
  // One step back reaches only what was laid last: the picker goes, and sheet and page stay.
  await page.goBack()
  await covers(1)
  expect(await asked()).toEqual(['picker asked'])
  await expectOpen(page, 'tab/one')

  // A page opened on top does not disturb the sheet: it is still there, as one cover, when that
  // page is closed.
  await page.evaluate(() => phone.push('/pages/memo/list'))
  await expectOpen(page, 'tab/one', 'memo/list')
  await page.goBack()
  await expectOpen(page, 'tab/one')
  await covers(1)
  await page.goBack()
  await covers(0)
  expect(await asked()).toEqual(['sheet asked'])

  // Something that will not close uses up the step back, and the count returns to 1. Only the
  // reload removes it, after which going back leaves the page.
  await open('busy', false)
  await covers(1)
  await page.goBack()
  await covers(1)
  await page.reload()
  await covers(0)
  await page.goBack()
  await expect(page).toHaveURL('about:blank')
})

test('after a relaunch the way forward opens on top of the new page', async ({ page }) => {
  await page.goto('/#/pages/tab/one')
  await page.evaluate(() => phone.push('/pages/memo/list'))
  await page.evaluate(() => phone.relaunch('/pages/auth/login'))
  await expectOpen(page, 'auth/login')
  // The browser still remembers the list as its next entry. The relaunch cannot erase that, so the
  // way forward has to open the list on the new page instead of restoring the old stack.
  await page.goForward()
  await expectOpen(page, 'auth/login', 'memo/list')
  await page.goBack()
  await expectOpen(page, 'auth/login')
})

test('a query arrives whole', async ({ page }) => {
  const values = { json: '{"a":[1,"&="]}', word: '100% #1 a+b 买&卖=?', name: '中文' }
  const query = Object.entries(values).map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
  // The first three values are encoded, the last two deliberately not. '100%' is no valid encoding
  // and must be taken as it stands, and 'a=b' may be split only at its first equals sign.
  const address = `/pages/memo/list?${query.join('&')}&raw=100%&equal=a=b`
  const whole = { ...values, raw: '100%', equal: 'a=b' }
  const opened = () => page.evaluate(() => phone.pages().at(-1)?.query)

  await page.goto('/')
  await page.evaluate(address => phone.push(address), address)
  expect(await opened()).toEqual(whole)
  // The query has to come whole by each way in: handed to `push`, read again after a reload, and
  // typed as an address.
  await page.reload()
  await top(page).locator('h1').waitFor()
  expect(await opened()).toEqual(whole)
  await start(page, `/#${address}`)
  await top(page).locator('h1').waitFor()
  expect(await opened()).toEqual(whole)
})

test('a held page stays on top until it is released', async ({ page }) => {
  await page.goto('/#/pages/tab/one')
  await page.evaluate(() => phone.push('/pages/memo/list'))
  await page.evaluate(() => phone.push('/pages/lock/unlock'))
  // Each step names a move and the pages that must then lie beneath the lock. The steps build on
  // one another, so their order matters: after 'memo/detail' was typed it lies third, and the
  // redirect that follows replaces just that one. The lock itself is not moved by any of them.
  const steps = [
    [() => page.goBack(), ['tab/one', 'memo/list']],
    [() => page.evaluate(() => phone.back().catch(() => {})), ['tab/one', 'memo/list']],
    [() => type(page, '/pages/memo/detail'), ['tab/one', 'memo/list', 'memo/detail']],
    [() => page.evaluate(() => phone.redirect('/pages/memo/list')), ['tab/one', 'memo/list', 'memo/list']],
    [() => type(page, '/pages/tab/one'), ['tab/one']],
    [() => type(page, '/pages/no/such-page'), ['tab/one']],
    [() => page.evaluate(() => phone.push('/pages/memo/list')), ['tab/one', 'memo/list']],
    [() => page.evaluate(() => phone.push('/pages/memo/detail')), ['tab/one', 'memo/list', 'memo/detail']],
    [() => page.evaluate(() => phone.redirect('/pages/memo/list')), ['tab/one', 'memo/list', 'memo/list']],
    [() => page.evaluate(() => phone.switchTab('/pages/tab/two')), ['tab/two']],
    [() => page.evaluate(() => phone.relaunch('/pages/index/entry')), ['index/entry']],
    [() => page.reload(), ['index/entry']],
  ] as const
  for (const [step, below] of steps) {
    await step()
    await expectOpen(page, ...below, 'lock/unlock')
  }
  // Once released, the page can be left like any other, and what the last moves put beneath it
  // comes to light.
  await page.evaluate(() => {
    phone.release()
    return phone.back()
  })
  await expectOpen(page, 'index/entry')

  // The lock is opened once more, but a relaunch to the sign-in page does take it away, and the
  // next page opens on top as usual.
  await page.evaluate(() => phone.push('/pages/lock/unlock'))
  await page.evaluate(() => phone.relaunch('/pages/auth/login'))
  await expectOpen(page, 'auth/login')
  await page.evaluate(() => phone.push('/pages/memo/list'))
  await expectOpen(page, 'auth/login', 'memo/list')
})

test('until a page that is to hold has come, nothing is to be seen, and nothing stops it', async ({ page }) => {
  await page.goto('/#/pages/tab/one')
  await page.evaluate(() => phone.push('/pages/memo/list'))
  let arrive = () => {}
  // Keeps the page's script waiting until the test calls `arrive`, so that everything in between
  // happens while the page is on its way.
  const hindrance = new Promise<void>(resolve => {
    arrive = resolve
  })
  await page.route('**/late-*.js', async route => {
    await hindrance
    await route.continue()
  })
  await page.evaluate(() => phone.hold('/pages/memo/late'))
  await expect(page.locator('.pages')).toHaveCSS('opacity', '0')
  // Three attempts to get past the page before it has come. The switch of tabs takes effect, but
  // only beneath it, as the end of the test shows.
  await page.evaluate(() => {
    void phone.switchTab('/pages/tab/two')
    return phone.back().catch(() => {})
  })
  await page.goBack()
  // The network goes before the script is let through, so the download fails. The held page then
  // offers another try instead of giving way to what lies beneath.
  await page.context().setOffline(true)
  arrive()
  const retry = top(page).getByRole('button', { name: '重试' })
  await expect(retry).toBeVisible()
  await page.context().setOffline(false)
  await retry.click()
  await expect(top(page).locator('h1')).toHaveText('来晚了')
  await expect(page.locator('.pages')).toHaveCSS('opacity', '1')
  await page.evaluate(() => {
    phone.release()
    return phone.back()
  })
  await expectOpen(page, 'tab/two')
})

test('a page and the parts in it hear of its life', async ({ page }) => {
  await page.goto('/#/pages/memo/list?name=a')
  await page.evaluate(() => phone.push('/pages/memo/detail?name=b'))
  // Going to the back and to the front reaches only the topmost page, hence 'b hide' and 'b show'
  // in the middle of the list and nothing from 'a'.
  for (const isHidden of [true, false]) await hide(page, isHidden)
  await page.evaluate(() => phone.back())
  await expect(top(page).locator('h1')).toHaveText('a')
  const heard = await log(page)
  const ofPage = heard.filter(line => !line.includes('part'))
  expect(ofPage).toEqual([
    'a load {"name":"a"}',
    'a show',
    'a hide',
    'b load {"name":"b"}',
    'b show',
    'b hide',
    'b show',
    'b unload',
    'a show',
  ])
  const ofPart = heard.filter(line => line.includes('part')).map(line => line.replace(' part', ''))
  // The part hears the same events in the same order, only without the query: 'a load
  // {"name":"a"}' is cut to 'a load' before the comparison.
  expect(ofPart).toEqual(ofPage.map(line => line.replace(/ {.*/, '')))
})

test('scrolling: the place is kept, the end is reached only by the user', async ({ page }) => {
  await page.goto('/#/pages/memo/list')
  const view = top(page).locator('.page-scroll')
  const rows = top(page).locator('.row')
  await expect(rows).toHaveCount(20)
  // A script scrolls to the very end. The page notices the scrolling, as its output shows, but
  // must not load more: there are still 20 rows.
  await view.evaluate(el => el.scrollTo(0, el.scrollHeight))
  await expect(top(page).locator('output')).not.toHaveText('0')
  // A place that is neither top nor end, so that a page reset to 0 on return would be found out.
  await view.evaluate(el => el.scrollTo(0, 100))
  await page.evaluate(() => phone.push('/pages/memo/detail'))
  await page.evaluate(() => phone.back())
  await expect(top(page).locator('h1')).toHaveText('list')
  expect(await view.evaluate(el => el.scrollTop)).toBe(100)
  await expect(rows).toHaveCount(20)

  // The wheel acts on what lies under the pointer, so the pointer has to be moved over the list
  // first. This counts as the user's own scrolling and brings the next 20 rows.
  await page.mouse.move(200, 400)
  await page.mouse.wheel(0, 5000)
  await expect(rows).toHaveCount(40)
  await expect(top(page).getByText('固定')).toBeInViewport()
})

async function pull(page: Page) {
  const client = await page.context().newCDPSession(page)
  // Touches are sent through the browser's debugging protocol, which only Chromium has. Without
  // `y` the list of points is empty, as the end of a touch requires.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number) =>
    client.send('Input.dispatchTouchEvent', { type, touchPoints: y ? [{ x: 200, y }] : [] })
  await touch('touchStart', 200)
  // Thirteen small moves, from 210 to 450, as a finger would make them, and not one leap.
  for (let y = 210; y <= 450; y += 20) await touch('touchMove', y)
  await touch('touchEnd')
}

test('pulling a page down refreshes it', async ({ page }) => {
  // Looked up anew at each use, so it means the indicator of whichever page is on top at that
  // moment.
  const indicator = top(page).locator('.page-pull .spinner')
  await page.goto('/#/pages/tab/one')
  await top(page).locator('h1').waitFor()
  await pull(page)
  // The spinner turns until the page says that it has finished; letting go does not end the
  // refresh.
  await expect(indicator).not.toHaveClass(/still/)
  await page.evaluate(() => phone.endRefresh())
  await expect(indicator).toBeHidden()
  // Reading the log empties it, so the check at the end sees only what the next two pulls caused.
  expect(await log(page)).toContain('one refresh')

  await page.evaluate(() => phone.switchTab('/pages/tab/two')) // nobody there takes the pull
  await pull(page)
  await expect(indicator).toBeHidden()
  await page.evaluate(() => phone.push('/pages/memo/list')) // not meant to be pulled
  await pull(page)
  expect((await log(page)).filter(line => line.includes('refresh'))).toEqual([])
})

for (const reducedMotion of ['reduce', 'no-preference'] as const)
  test(`a double tap opens one page, a tap elsewhere another one (motion: ${reducedMotion})`, async ({ page }) => {
    await page.goto('/#/pages/memo/list')
    const row = (await top(page).locator('.row').first().boundingBox())!
    await page.emulateMedia({ reducedMotion }) // only now: a page that still slides in takes no taps
    const client = await page.context().newCDPSession(page)
    // nor does a browser take any before its first picture
    await page.waitForFunction(() => performance.getEntriesByName('first-contentful-paint').length)
    const start = Date.now()
    // `after` is the time since the first tap in milliseconds, `below` the distance in pixels
    // further down. The protocol wants the time in seconds.
    const tap = async (after: number, below = 0) => {
      const timestamp = (start + after) / 1000 // as the finger did it, however slow this machine is
      const touchPoints = [{ x: row.x + 90, y: row.y + 20 + below }]
      await client.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints, timestamp })
      await client.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [], timestamp })
    }
    await tap(0)
    await page.waitForTimeout(120)
    // The second tap hits the same spot 120 ms later. Whatever lies there by then, there must
    // still be two pages and not three.
    await tap(120)
    await page.waitForTimeout(120)
    await expect(top(page).locator('h1')).toHaveText('1')
    expect(await page.evaluate(() => phone.pages().length)).toBe(2)
    // Another 120 ms later, but 200 pixels lower: this is a tap of its own and has to open a third
    // page, so double taps cannot be kept off by refusing all taps for a while.
    await tap(240, 200)
    await expect.poll(() => page.evaluate(() => phone.pages().length)).toBe(3)
  })

test('a page that is still on its way', async ({ page }) => {
  await page.goto('/#/pages/tab/one')
  await page.evaluate(() => phone.push('/pages/memo/list'))
  let arrive = () => {}
  const hindrance = new Promise<void>(resolve => {
    arrive = resolve
  })
  await page.route('**/late-*.js', async route => {
    await hindrance
    await route.continue()
  })
  // `void` keeps `evaluate` from waiting for a page that cannot arrive yet.
  await page.evaluate(() => void phone.push('/pages/memo/late'))
  // The step back closes the list beneath and gives up the page on its way, so only the tab is
  // left.
  await page.goBack() // the user has thought better of it
  await expectOpen(page, 'tab/one')
  await page.evaluate(() => void phone.push('/pages/memo/late'))
  await expect(page.getByText('加载中')).toBeVisible()
  await page.evaluate(() => phone.push('/pages/memo/detail')) // or taps on something else
  await expect(page.getByText('加载中')).toBeHidden()
  // The script comes at last, when nobody wants the page any more: it must not open on top of the
  // one chosen meanwhile.
  arrive()
  await expectOpen(page, 'tab/one', 'memo/detail')
})

test('an address that names no page, typed before the first page has come, leads to the entry', async ({ page }) => {
  // A handler that does nothing leaves the request open for good, so the first page never comes.
  await page.route('**/late-*.js', () => {})
  // Waits only until the address is taken, as the page itself will not be complete.
  await page.goto('/#/pages/memo/late', { waitUntil: 'commit' })
  await expect(page.getByText('加载中')).toBeVisible()
  await type(page, '/pages/no/such-page')
  await expectOpen(page, 'index/entry')
})

test('a page that cannot be downloaded', async ({ page, site }) => {
  await page.goto('/#/pages/memo/list')
  await input(page).fill('还在')
  await page.context().setOffline(true)
  // The failed download refuses the move, and the page beneath keeps its place and its text.
  expect(await page.evaluate(() => phone.push('/pages/memo/late').catch(() => 'refused'))).toBe('refused')
  await expect(page.getByText('请检查网络后重试')).toBeVisible()
  await expectOpen(page, 'memo/list')
  await expect(input(page)).toHaveValue('还在')

  await page.context().setOffline(false)
  // The failure must not be remembered: with the network back, the same move succeeds.
  await page.evaluate(() => phone.push('/pages/memo/late'))
  await expect(top(page).locator('h1')).toHaveText('来晚了')

  // gone with a new release: the app starts afresh and opens the page
  await start(page, '/#/pages/memo/list')
  await top(page).locator('h1').waitFor()
  site.release('late-')
  // Not awaited, because the app starts afresh during the move and the answer to this call would
  // be lost with the old document.
  await page.evaluate(() => void phone.push('/pages/memo/late'))
  await expect(top(page).locator('h1')).toHaveText('来晚了')
  // The list beneath has been restored along with the page that was asked for.
  expect(await page.evaluate(() => phone.pages().length)).toBe(2)

  // missing at the start
  await page.route('**/late-*.js', route => route.abort())
  await page.reload()
  // At the start there is no earlier page to stay on, so the missing one shows a button in its
  // place, and it works once the script can be had again.
  const retry = top(page).getByRole('button', { name: '重试' })
  await expect(retry).toBeVisible()
  await page.unroute('**/late-*.js')
  await retry.click()
  await expect(top(page).locator('h1')).toHaveText('来晚了')
})

test('closed pages leave nothing behind', async ({ page }) => {
  await page.goto('/#/pages/memo/list')
  const client = await page.context().newCDPSession(page)
  await client.send('Performance.enable')
  // Opens and closes a page `times` over and then counts the DOM nodes still alive. The garbage is
  // collected first, or nodes merely waiting for it would be counted as well.
  const nodesAfter = async (times: number) => {
    await page.evaluate(async times => {
      for (let i = 0; i < times; i++) {
        await phone.push('/pages/memo/detail')
        await phone.back()
      }
    }, times)
    await client.send('HeapProfiler.collectGarbage')
    const { metrics } = await client.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'Nodes')?.value ?? 0
  }
  // a page has some 30 nodes, and the last few may still wait for the collector
  const before = await nodesAfter(5)
  // The first five rounds let the app settle before the count to compare with is taken. If each of
  // the sixty pages stayed behind with its 30 nodes, the difference would be about 1800, far above
  // the 600 allowed.
  expect((await nodesAfter(60)) - before).toBeLessThan(600)
})
