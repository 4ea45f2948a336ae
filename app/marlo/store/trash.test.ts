/*
 * Runs the trash store against a mocked `request`, to see what stays listed and selected when
 * restoring succeeds only in part.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { verdict } from '#core/change'
import { request } from '@/marlo/request'
import { useTrashStore } from './trash'

vi.mock('@/marlo/request', () => ({ request: vi.fn() }))

test('what came back is neither listed nor chosen any more, though another item did not come back', async () => {
  setActivePinia(createPinia())
  const store = useTrashStore()
  const items = [1, 2, 3, 4].map(id => ({ id, dataType: 2, dataTitle: `${id}` }))
  const codes: Record<string, number> = { 2: 500, 4: verdict.gone } // the last one came back through another device
  // The code is picked by the last character of the address, the item's id: 1 and 3 succeed, 2
  // fails, 4 is gone.
  const answer = async ({ url, method }: { url: string; method: string }) =>
    method === 'GET' ? { code: 0, msg: '', data: items } : { code: codes[url.slice(-1)] ?? 0, msg: '', data: true }
  vi.mocked(request).mockImplementation(answer as typeof request)
  await store.fetchTrash()
  // Toggled three times, 3 ends up selected like the others.
  for (const id of [1, 2, 3, 3, 3, 4]) store.toggleItemSelection(id)
  // Only 1 and 3 count; 4 leaves the list uncounted, and 2 stays.
  expect(await store.batchRestore(store.selectedItems)).toBe(2)
  expect([store.trashItems.map(({ id }) => id), store.selectedItems]).toEqual([[2], [2]])
  // With every request failing, the remaining item must stay listed.
  vi.mocked(request).mockResolvedValue(false)
  expect([await store.fetchTrash(), await store.permanentlyDelete(2), store.trashItems.length]).toEqual([
    false,
    false,
    1,
  ])
})
