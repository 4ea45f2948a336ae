/*
 * Tries both period stores against a stubbed `fetch`, with a signed-in user and a fresh Pinia for
 * each test. The first test shows that the prediction moves before the server has answered a
 * write. The second lets the server's data change between a load and a save, and expects both
 * changes to survive.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { giveToRequests } from '@/marlo/request/app'
import { storage } from '@/phone/storage'
import { usePeriodStore } from './period'
import { usePeriodSettingsStore } from './period-settings'

beforeEach(() => {
  storage.set('token', 'mine')
  storage.set('user-id', 1)
  setActivePinia(createPinia())
  giveToRequests({ isSignedIn: () => true, user: () => 1 })
})

test('a period that the server has not heard of yet counts already', async () => {
  const data = [{ id: 1, startDate: '2026-12-05', endDate: '2026-12-09' }]
  // A creation gets a promise that never settles, so whatever the store shows afterwards comes
  // from the device.
  vi.stubGlobal('fetch', async (url: string) =>
    url.includes('create') ? new Promise(() => {}) : Response.json({ code: 0, data }),
  )
  const store = usePeriodStore()
  await store.openPeriodList()
  // One record gives no average yet; 28 days after 2026-12-05 is 2027-01-02, and 28 more make
  // 2027-01-30.
  expect(store.nextPeriodDate).toBe('2027-01-02')
  void store.addPeriodRecord({ startDate: '2027-01-02' })
  await vi.waitFor(() => expect(store.nextPeriodDate).toBe('2027-01-30'))
})

test('a setting changed here leaves what another device has changed', async () => {
  const data = { reminderConfig: '{}', homeWidgets: '{}' }
  vi.stubGlobal('fetch', async (_url: string, { body }: RequestInit) => {
    if (body) Object.assign(data, JSON.parse(String(body)))
    return Response.json({ code: 0, data })
  })
  const store = usePeriodSettingsStore()
  await store.load()
  // Stands for the other device: the store loaded `{}` and doesn't know of this time until it
  // saves.
  data.reminderConfig = '{"periodReminders":{"reminderTime":"07:30"}}'
  await store.save({ showPrediction: false })
  expect(data.reminderConfig).toContain('"07:30"')
  expect(data.homeWidgets).toContain('"showPrediction":false')
  expect(store.settings).toMatchObject({ reminderTime: '07:30', showPrediction: false })
})
