/*
 * Checks with a mocked request that a reading reaches both the caller and the store, and that
 * clearing empties it.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { request } from '@/marlo/request'
import { useWearableStore } from './wearable'

vi.mock('@/marlo/request', () => ({ request: vi.fn() }))

test('what a platform told last stays until it tells something else', async () => {
  setActivePinia(createPinia())
  const store = useWearableStore()
  vi.mocked(request).mockResolvedValueOnce({ code: 0, msg: '', data: { steps: 5 } })
  expect(await store.loadHuaweiHealthStats('2026-03-01', '2026-03-07')).toEqual({ steps: 5 })
  // Two positional dates must arrive as named parameters.
  expect(vi.mocked(request).mock.lastCall?.[0].params).toEqual({ startDate: '2026-03-01', endDate: '2026-03-07' })
  // A call without an answer gives its caller null, yet the store keeps the five steps.
  vi.mocked(request).mockResolvedValueOnce(false)
  expect(await store.loadHuaweiHealthStats('2026-03-08', '2026-03-14')).toBeNull()
  expect(store.huaweiHealthStats).toEqual({ steps: 5 })
  store.clearData()
  expect(store.huaweiHealthStats).toBeNull()
})
