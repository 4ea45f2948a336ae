/*
 * Runs the settings logic against a mocked server, to see what holds without a network and when an
 * answer comes late. The mock keeps one record, which a PUT adds to and a request for settings
 * returns. Each test begins logged in, online and with a new store and record.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Envelope, Fields } from '#core/value'
import type { RequestConfig } from '@/marlo/request'
import { writeProfileSettings } from '@/marlo/service/profile-settings'
import { useUserStore } from '@/marlo/store/user'
import { useSetting } from './setting'

/**
 * Hoisted, because vi.mock runs before the imports and its factory needs this function.
 */
const request = vi.hoisted(() => vi.fn())
vi.mock('@/marlo/request', () => ({ request }))

let record: Fields
let isOnline: boolean
beforeEach(() => {
  setActivePinia(createPinia())
  useUserStore().isLogin = true
  record = { theme: 'light', reminderConfig: '{"taskEnabled":true}' }
  isOnline = true
  request.mockImplementation(async ({ method, url, data }: RequestConfig): Promise<Envelope | false> => {
    if (!isOnline) return false
    // Replaced rather than changed, so whoever holds the former record still sees its old values.
    if (method === 'PUT') record = { ...record, ...(data as Fields) }
    return { code: 0, msg: '', data: url.includes('setting') ? record : [] }
  })
})

test('a reminder that was turned off stays off without a network, and says nothing of the theme', async () => {
  writeProfileSettings({ reminderConfig: { taskEnabled: false } })
  isOnline = false
  const { load, reminders, remind, chooseTheme, isSynced } = useSetting()
  await load()
  expect(reminders.value.taskEnabled).toBe(false)
  await chooseTheme('dark')
  isOnline = true
  await remind({ taskEnabled: true })
  // The theme was chosen offline, and saving a reminder later doesn't make the looks count as
  // synced.
  expect([reminders.value.taskEnabled, isSynced.value]).toEqual([true, false])
})

test('what was asked while a reminder was being saved is old when it comes', async () => {
  const { load, reminders, remind } = useSetting()
  // Holds the record from before the saving, with the reminder still on.
  const old = { code: 0, msg: '', data: record }
  let answerLate = (_reply: Envelope) => {}
  const saving = remind({ taskEnabled: false })
  request.mockReturnValueOnce(new Promise(resolve => (answerLate = resolve)))
  const loading = load()
  await saving
  answerLate(old)
  await loading
  // Lets pending work finish, so that a late overwrite would show in the check.
  await flushPromises()
  expect(reminders.value.taskEnabled).toBe(false)
})
