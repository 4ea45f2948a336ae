/*
 * Checks that settings exist without being created, that updates are partial, and that a bad value
 * is refused as a whole. The two users are shared by all tests; only ann's settings are changed,
 * and bob's show that nothing spills over.
 */
import { expect, test } from 'vitest'
import { startServer } from '../testing'

const { person } = await startServer()
const [ann, bob] = [await person(), await person()]
const settings = async (user = ann) => (await user<object>('GET /tallora/setting/get')).data
const update = (changes: object) => ann('PUT /tallora/setting/update', changes)

test('everyone has settings from the start, and an update keeps what it leaves out', async () => {
  const first = {
    themeCode: '',
    theme: 'light',
    weekStart: 'mon',
    syncEnabled: true,
    notifyEnabled: true,
    privacyMode: false,
    reminderConfig: '{}',
    homeWidgets: '{}',
    privacyConfig: '{}',
  }
  expect(await settings()).toMatchObject(first)
  const lock = { privacyMode: true, privacyConfig: '{"enabled":true,"passcodeHash":"0a1b2c3d"}' }
  expect((await update(lock)).code).toBe(0)
  // The lock isn't mentioned here, so it must outlast this update.
  await update({ weekStart: 'sun', notifyEnabled: false })
  expect(await settings()).toMatchObject({ ...first, ...lock, weekStart: 'sun', notifyEnabled: false })
  expect(await settings(bob)).toMatchObject(first)
})

// An unknown day, an array where an object belongs, broken JSON, and a text that its wrapping
// takes past 10,000 characters.
test.each([
  [{ weekStart: 'tue' }, '每周起始日不正确'],
  [{ privacyConfig: '[]' }, '隐私设置不正确'],
  [{ reminderConfig: '{"a":' }, '提醒设置不正确'],
  [{ homeWidgets: JSON.stringify({ text: 'x'.repeat(10_000) }) }, '显示设置不正确'],
])('%.60j is refused and changes nothing', async (changes, msg) => {
  const before = await settings()
  // The valid theme goes along to show that one bad field keeps the good ones from being saved
  // too.
  expect((await update({ theme: 'dark', ...changes })).msg).toBe(msg)
  expect(await settings()).toEqual(before)
})
