/*
 * Checks how stored settings are read, merged with defaults and written back, and when the privacy
 * lock asks for a passcode. One spy on console.warn serves the whole run and is never reset, so
 * the first test's counts of warnings depend on what ran before them.
 */
import { expect, test, vi } from 'vitest'
import {
  buildSettingPayload,
  DEFAULT_PRIVACY_CONFIG,
  DEFAULT_REMINDER_CONFIG,
  hashPasscode,
  isLockDue,
  isLockOn,
  mergePrivacyConfig,
  mergeReminderConfig,
  normalizeSetting,
  normalizeThemeId,
  parseSettingsJson,
} from './setting'

const warn = vi.spyOn(console, 'warn').mockReturnValue()

test('stored settings lie over the defaults, whatever state they are in', () => {
  const off = { ...DEFAULT_REMINDER_CONFIG, globalEnabled: false }
  expect(mergeReminderConfig('{"globalEnabled":false}')).toEqual(off)
  expect(mergeReminderConfig({ globalEnabled: true }, false)).toEqual(off)
  // Only a real boolean overrules the switch in the text; the string 'true' is passed over.
  expect(mergeReminderConfig('{"globalEnabled":false}', 'true')).toEqual(off)
  const period = { periodRecord: { defaultCycle: 30 } }
  // 'x' is no number, so autoLockSeconds falls back to 30, while periodRecord, which has no
  // default, is kept.
  expect(mergePrivacyConfig({ ...period, autoLockSeconds: 'x' }, true)).toEqual({
    ...DEFAULT_PRIVACY_CONFIG,
    ...period,
    enabled: true,
  })
  expect(warn).not.toHaveBeenCalled()
  expect(['', null, '5', '[1]', '{"a":'].map(value => parseSettingsJson(value, { a: 1 }))).toEqual(
    Array(5).fill({ a: 1 }),
  )
  // Just the broken '{"a":' warns; the other four give the defaults silently.
  expect(warn).toHaveBeenCalledTimes(1)
})

test('the texts of the server record are read and written again', () => {
  // An empty reminderConfig gives way to notificationConfig.
  const stored = { weekStart: 'sun', reminderConfig: '', notificationConfig: '{"a":1}', homeWidgets: '{"b":{"c":2}}' }
  const setting = normalizeSetting(stored)
  expect(setting).toMatchObject({ syncEnabled: true, notifyEnabled: null, reminderConfig: { a: 1 }, privacyConfig: {} })
  const { weekStart, homeWidgets } = setting
  expect(buildSettingPayload({ weekStart, homeWidgets, privacyMode: false })).toEqual({
    weekStart: 'sun',
    homeWidgets: stored.homeWidgets,
    privacyMode: false,
  })
})

test('a passcode has the same digest everywhere', () => {
  // The digests are fixed values because a passcode is kept only as its hash. The last one begins
  // with zeros, which must not be dropped.
  expect(['1234', '258036', '1651'].map(hashPasscode)).toEqual(['cc7180ed', '0fe6c6c5', '00209f70'])
})

test.each([
  ['never unlocked', {}, 0, true],
  ['a moment ago', {}, 29_999, false],
  ['long enough ago', {}, 30_000, true],
  ['to be locked at once, a moment ago', { autoLockSeconds: 0 }, 1500, false],
  ['to be locked at once', { autoLockSeconds: 0 }, 1501, true],
  ['by a clock that has been put back', {}, -5000, true],
])('the lock: %s', (_, config, elapsed, isDue) => {
  const now = 1_800_000_000_000
  // An elapsed 0 is passed on as unlockedAt 0, which means never unlocked; -5000 puts the unlock
  // five seconds ahead of now.
  expect(isLockDue({ ...DEFAULT_PRIVACY_CONFIG, ...config }, elapsed && now - elapsed, now)).toBe(isDue)
})

test('a lock without a passcode locks nothing', () => {
  const lock = { ...DEFAULT_PRIVACY_CONFIG, enabled: true, passcodeHash: 'cc7180ed' }
  const others = [{ passcodeHash: '' }, { enabled: false }, { lockOnForeground: false }]
  expect([lock, ...others.map(config => ({ ...lock, ...config }))].map(isLockOn)).toEqual([true, false, false, false])
})

test('themes have other names too', () => {
  // 'constructor' must come back as itself, not as what every object inherits under that name.
  expect([' BLUE ', 'default', 'Violet', 'constructor', '', null].map(normalizeThemeId)).toEqual([
    'ocean',
    'light',
    'violet',
    'constructor',
    'light',
    'light',
  ])
})
