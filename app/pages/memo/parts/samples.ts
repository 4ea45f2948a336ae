/*
 * Offers sample memos, dated from today, under the method names of a memo store.
 */
import { reactive } from 'vue'
import { normalizeMemo, sampleMemos } from '#core/memo'
import type { Id } from '#core/value'
import { today } from '@/marlo/helper/today'
import { sampleRecords } from '@/marlo/store/samples'

export function sampleStore() {
  const { list, find, create, update, remove } = sampleRecords(sampleMemos(today.value), normalizeMemo)
  return reactive({
    memoList: list,
    createMemo: create,
    updateMemo: update,
    // A memo that isn't found counts as not pinned.
    togglePin: (id: Id) => update({ id, isPinned: !find(id)?.isPinned }),
    deleteMemo: remove,
  })
}
