/*
 * Tests `useSettings` against a small pretend server: one mocked request function that keeps a
 * single record, merges each PUT into it and answers with the result. Single replies are replaced
 * where a test needs a late or refused answer. The tests check that old answers don't undo newer
 * choices, and that the device's lock follows the server.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { hashPasscode, isLockOn, mergePrivacyConfig } from '#core/setting'
import type { Envelope, Fields } from '#core/value'
import type { RequestConfig } from '@/marlo/request'
import { readProfileSettings } from '@/marlo/service/profile-settings'
import { useThemeStore } from '@/marlo/store/theme'
import { useSettings } from './settings'

/**
 * `vi.mock` is moved above the imports, so the mock it uses has to be hoisted too.
 */
const request = vi.hoisted(() => vi.fn())
vi.mock('@/marlo/request', () => ({ request }))

const envelope = (data: unknown, code = 0): Envelope => ({ code, msg: '', data })
let record: Fields
beforeEach(() => {
  setActivePinia(createPinia())
  record = { theme: 'light', weekStart: 'mon', privacyConfig: '{"periodRecord":{"defaultFlow":2}}' }
  request.mockImplementation(async ({ method, data }: RequestConfig) => {
    // Makes a new object instead of changing the old one, so an envelope made earlier keeps the
    // earlier settings.
    if (method === 'PUT') record = { ...record, ...(data as Fields) }
    return envelope(record)
  })
})

test('what the user chooses is stronger than an answer from before', async () => {
  let answerLate = (_reply: Envelope) => {}
  request.mockReturnValueOnce(new Promise(resolve => (answerLate = resolve)))
  const { load, setTheme, weekStart } = useSettings()
  // Holds 'light' and 'mon', the state before both choices; it is handed out only after they are
  // saved.
  const before = envelope(record)
  void load()
  weekStart.value = 'sun'
  await setTheme('dark')
  answerLate(before)
  await flushPromises()
  expect(record).toMatchObject({ theme: 'dark', weekStart: 'sun' })
  expect([useThemeStore().currentThemeId, weekStart.value]).toEqual(['dark', 'sun'])
})

test('who thinks better of it while the first choice is being saved gets the second one', async () => {
  const { weekStart } = useSettings()
  weekStart.value = 'sun'
  weekStart.value = 'mon'
  // The second choice shows before anything has been saved.
  expect(weekStart.value).toBe('mon')
  await flushPromises()
  expect([record.weekStart, weekStart.value]).toEqual(['mon', 'mon'])
})

test('the device asks for a passcode only when the server has it, and other settings beside it stay', async () => {
  const isDeviceLocked = () => isLockOn(mergePrivacyConfig(readProfileSettings().privacyConfig))
  const { setPrivacy } = useSettings()
  const lock = { enabled: true, passcodeHash: hashPasscode('2468') }
  // The first reply tells the current settings, the second refuses the write with 500. Later
  // requests fall back to the pretend server, so the same call succeeds the next time.
  request.mockResolvedValueOnce(envelope(record)).mockResolvedValueOnce(envelope(null, 500))
  expect([await setPrivacy(lock), isDeviceLocked()]).toEqual([false, false])
  expect([await setPrivacy(lock), isDeviceLocked()]).toEqual([true, true])
  expect(record.privacyMode).toBe(true)
  // The config is stored as JSON text. `defaultFlow` was there before the passcode and must
  // survive it.
  expect(JSON.parse(String(record.privacyConfig))).toMatchObject({ ...lock, periodRecord: { defaultFlow: 2 } })
})
