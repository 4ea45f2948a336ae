// Days of chance in a tunnel: records of all kinds are made, renamed, moved, ticked, deleted and brought back, many of them
// at once, where one touches others. What the phone showed at the end is what it shows when all of that was sent, and what a
// second device shows: in the same order, too. SEEDS=1-1000 runs more of them.
import { expect, test, vi } from 'vitest'
import { act, isWhole, missing, open, seeds, startDays, types } from './chance'

const { device, live, person } = await startDays()

test('each kind that is written in a tunnel says how people live with it', () => {
  expect(missing, 'write these files: `LivedKind` in chance.ts tells what they hold').toEqual([])
})

test.each(seeds(1, 2, 3, 4))('a day in a tunnel, number %i', async seed => {
  await live(seed, async pick => {
    const user = await person()
    const phone = await device(`phone_${seed}`)
    const session = await user.signIn()
    let app = await open(phone, session)
    await app.fetch()
    // what went with its whole comes back with that: a phone knows of it only until it has been told that it is gone
    for (let i = 0; i < 25; i++) await act(app, pick, `早${i}`, types, type => !isWhole(type))
    await app.sendAll()
    await app.fetch()

    phone.line.network = 'none'
    app.networkChanged()
    for (let i = 0; i < 60; i++) {
      vi.setSystemTime(Date.now() + pick(20_000))
      if (!pick(40)) app = await open(phone, session)
      await act(app, pick, `晚${i}`)
    }
    const shown = app.looks()

    phone.line.network = 'wifi'
    await app.sendAll()
    await app.fetch()
    const other = await open(await device(`tablet_${seed}`), await user.signIn())
    await other.fetch()
    /** Only what differs, kind by kind. */
    const differing = (looks: Record<string, unknown[]>) =>
      types.flatMap(type => {
        const [before, after] = [shown, looks].map(all => all[type]!.map(each => JSON.stringify(each)))
        const isSame = JSON.stringify(before) === JSON.stringify(after)
        const missing = before!.filter(each => !after!.includes(each))
        const added = after!.filter(each => !before!.includes(each))
        return isSame ? [] : [{ type, missing, added, ...(!missing.length && !added.length && { before, after }) }]
      })
    expect([app.queue().failedChanges, app.queue().totalCount]).toEqual([[], 0])
    expect(differing(app.looks())).toEqual([])
    expect(differing(other.looks())).toEqual([])
  })
})
