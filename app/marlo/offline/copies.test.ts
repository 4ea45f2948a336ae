/*
 * Plays several windows of the app that share one device storage, each with its own `deviceCopy`.
 * After a write the tests look at the names of the stored parts, or read the list back, to see
 * that little is rewritten and nothing is lost or mixed.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { kept } from '@/phone/kept'
import { appHidden } from '@/phone/open-pages'
import { storage } from '@/phone/storage'
import { type Copy, deviceCopy } from './copies'

vi.mock('@/phone/nav', () => ({ pages: () => [], relaunch: async () => {} }))

beforeEach(() => {
  storage.keys().forEach(storage.remove)
  // Without a signed-in user the copy neither reads nor writes; the 7 returns in the keys of the
  // parts.
  storage.set('user-id', 7)
  storage.set('token', 'token')
})

const record = (id: number) => ({ id, text: `${id}` })
/**
 * Untouched records stay the same objects, which matters because parts are compared by identity.
 */
const replaced = <T>(list: readonly T[], at: number, count: number, ...added: T[]) => [
  ...list.slice(0, at),
  ...added,
  ...list.slice(at + count),
]
/** A window of the app with a list of its own, written at once. */
function openWindow() {
  let state: Copy | undefined
  const { read, save } = deviceCopy('tasks', () => state)
  function write(records: Copy['records'], version: number) {
    state = { records, version }
    save()
    // Leaving the app writes the copies without the second's wait.
    appHidden.call()
    return kept.keys('part:7:tasks:')
  }
  return { read, write }
}

test('of a long list only the parts are written that have changed', async () => {
  const { read, write } = openWindow()
  const before = Array.from({ length: 1000 }, (_, i) => record(1000 - i))
  const parts = await write(before, 1)
  // A first list has no earlier cuts, and with over 200 records it is cut into hundreds.
  expect(parts).toHaveLength(10)
  const changes = [
    replaced(before, 555, 1, record(445)),
    replaced(before, 0, 0, record(1001)),
    replaced(before, 700, 1),
    replaced(before, 20, 680),
  ]
  for (const [i, after] of changes.entries()) {
    // `read` replaces the parts that the window knows, so `before` is written again first; only
    // then do new names show what the change alone cost.
    const known = new Set(await write(before, 2 * i + 2))
    const now = await write(after, 2 * i + 3)
    expect(now.filter(name => !known.has(name)).length).toBeLessThanOrEqual(2)
    expect(await read()).toEqual({ records: after, version: 2 * i + 3 })
  }
})

test('two windows write their lists in turn, and what stands there is always whole', async () => {
  const windows = [openWindow(), openWindow()]
  let records = Array.from({ length: 400 }, (_, i) => record(400 - i))
  for (let version = 1; version < 60; version++) {
    // Spreads the changes over the list, the same way in each run.
    const at = (version * 7919) % records.length
    if (version % 3) records = replaced(records, at, 1, record(1000 + version))
    else records = version % 2 ? replaced(records, at, 30) : replaced(records, 0, 0, record(2000 + version))
    // Versions 1 and 2 go to the first window, 3 and 4 to the second, 5 to 7 to the first again,
    // so each meets parts that the other wrote.
    await windows[version % 5 < 3 ? 0 : 1]!.write(records, version)
    expect(await openWindow().read()).toEqual({ records, version })
  }
  // an answer that was long on its way, to a window that doesn't know the newer ones
  await openWindow().write([record(1)], 58)
  // 59 is above 58 and unknown to that window, so it writes nothing.
  expect(await openWindow().read()).toEqual({ records, version: 59 })
})
