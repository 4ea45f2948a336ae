/*
 * Checks `./profile-settings` against a fake server whose single record lives in `record`, with
 * the device's storage left unmocked. Reads hand out that record and updates merge what was sent
 * into it, so a test sees there what was really saved. Storage, record and mocks are set up anew
 * each time, since looks left waiting or replies left over would change the next test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Fields } from '#core/value'
import { storage } from '@/phone/storage'
import {
  fetchSetting,
  getCacheSize,
  readProfileSettings,
  saveLooks,
  saveSetting,
  writeProfileSettings,
} from './profile-settings'

const server = vi.hoisted(() => ({ getSetting: vi.fn(), updateSetting: vi.fn() }))
vi.mock('@/marlo/api/tallora/setting', () => ({ SettingApi: server }))

let record: Fields
beforeEach(() => {
  storage.keys().forEach(storage.remove)
  record = { id: 1, homeWidgets: '{"fontSize":"small"}', privacyConfig: '{"passcodeHash":"cc7180ed"}' }
  // A copy, so that the code under test can alter the record only through `updateSetting`.
  server.getSetting.mockReset().mockImplementation(async () => ({ code: 0, msg: '', data: { ...record } }))
  server.updateSetting.mockReset().mockImplementation(async (sent: Fields) => {
    Object.assign(record, sent)
    return { code: 0, msg: '', data: true }
  })
})

test('pages that save at once keep each other’s keys, and send only what is theirs', async () => {
  // Each save reads in its own turn, so `b` finds `a` already there. Had both read first, the
  // later one would have dropped the other's key.
  const add = (key: string) => saveSetting(({ homeWidgets }) => ({ homeWidgets: { ...homeWidgets, [key]: 1 } }))
  // This one is queued first, as `add` is called only below: its error must not hold up those
  // behind it.
  const broken = saveSetting(() => {
    throw new Error('a page with a fault')
  })
  await expect(Promise.all([add('a'), add('b')])).resolves.toEqual([true, true])
  await expect(broken).rejects.toThrow()
  expect(record.homeWidgets).toBe('{"fontSize":"small","a":1,"b":1}')
  // Three saves but two updates, because the broken one throws before anything is sent.
  expect(server.updateSetting.mock.calls.map(([sent]) => Object.keys(sent))).toEqual([['homeWidgets'], ['homeWidgets']])
})

test.each([
  ['nobody answers', false],
  ['the server refuses', { code: 500, msg: '', data: null }],
  ['there is no record', { code: 0, msg: '', data: null }],
])('nothing is sent over a record that could not be read: %s', async (_, reply) => {
  server.getSetting.mockResolvedValue(reply)
  expect([await fetchSetting(), await saveSetting(() => ({ theme: 'ocean' }))]).toEqual([undefined, false])
  expect(server.updateSetting).not.toHaveBeenCalled()
})

test('looks chosen without a network hold, and reach the server once it can be had', async () => {
  // Each `saveLooks` reads once, so these two replies fail both saves and the next read succeeds.
  server.getSetting.mockResolvedValueOnce(false).mockResolvedValueOnce(false)
  expect(await saveLooks({ theme: 'ocean' })).toBe(false)
  expect(await saveLooks({ fontSize: 'large' })).toBe(false)
  const looks = { theme: 'ocean', homeWidgets: { fontSize: 'large' } }
  // The record still says "small" here: the waiting looks are laid over it.
  expect(await fetchSetting()).toMatchObject(looks)
  // `fetchSetting` doesn't wait for the looks to be sent, so the test has to.
  await vi.waitFor(() => expect(record).toMatchObject({ ...looks, homeWidgets: '{"fontSize":"large"}' }))
  record.theme = 'dark' // another device has the last word
  // Repeated because "ocean" is laid over the answer until the waiting looks have been removed.
  await vi.waitFor(async () => expect(await fetchSetting()).toMatchObject({ theme: 'dark' }))
})

test('the device’s copy is its owner’s alone', () => {
  storage.set('user-id', 1)
  writeProfileSettings({ privacyConfig: { enabled: true } })
  // The second write names only its own part, and `privacyConfig` has to survive it.
  writeProfileSettings({ reminderConfig: { dndEnabled: true } })
  expect(readProfileSettings()).toMatchObject({
    privacyConfig: { enabled: true },
    reminderConfig: { dndEnabled: true },
  })
  storage.set('user-id', 2)
  // The copy is still stored, but another user gets the defaults in its place.
  expect(readProfileSettings().privacyConfig.enabled).toBe(false)
})

test('the cache’s size counts what can be cleared', async () => {
  storage.set('tallora-todo-cache', 'x'.repeat(2048))
  storage.set('tallora-local-backup', 'x'.repeat(9000))
  // 2048 characters make 2.0KB, so the backup's 9000 aren't counted. With a list, only the keys in
  // it count, and a missing one adds nothing.
  expect([await getCacheSize(), await getCacheSize(['missing'])]).toEqual(['2.0KB', '0.0KB'])
})
