/*
 * Checks how `deletedBy` merges remembered deletions with those a reply tells of.
 */
import { expect, test, vi } from 'vitest'
import { deletedBy } from './lost'

vi.mock('@/phone/nav', () => ({ pages: () => [], relaunch: async () => {} }))

test('a device remembers for 30 days what was deleted, unless it is told of that again', () => {
  const day = 86_400_000
  const version = 1000 * day
  const before = { 5: version - 29 * day, 6: version - 31 * day, 7: version - day }
  const reply = { code: 0, msg: '', data: [], version, deleted: { 8: version - 1 } }
  // 6 is 31 days old and 7 is among the rows again, so both drop out.
  expect(deletedBy(reply, [{ id: 7 }], before)).toEqual({ 5: before[5], 8: version - 1 })
})
