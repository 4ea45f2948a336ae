/*
 * Holds the user's memos and what is derived from them: groups by colour, pinned ones, search
 * results and counts. `offlineRecords` supplies the list and its reads and writes, built on the
 * calls of `MemoApi`. The computed values all start from that one list, so a change to it reaches
 * them without a further step.
 */
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { buildMemoPayload, type Memo, normalizeMemo, searchMemos, sortMemos } from '#core/memo'
import type { Id } from '#core/value'
import { MemoApi } from '@/marlo/api/tallora/memo'
import { offlineRecords } from '@/marlo/offline/records'
import { automationService } from '@/marlo/service/automation'

export const useMemoStore = defineStore('memo', () => {
  const memos = offlineRecords<Memo>({
    dataType: 'memo',
    calls: {
      list: MemoApi.getMemoList,
      detail: MemoApi.getMemoDetail,
      create: MemoApi.createMemo,
      update: MemoApi.updateMemo,
      delete: MemoApi.deleteMemo,
    },
    payload: buildMemoPayload,
    normalize: normalizeMemo,
    // Only a new memo starts automations, not an update or a deletion. They aren't awaited here.
    saved({ operation }, { id }) {
      if (operation === 'create') void automationService.triggerByType('memo_created', { recordId: id })
    },
  })
  const memoList = memos.list

  const searchKeyword = ref('')

  // Colours come in the order of their first memo: red, blue, red gives red with two memos, then
  // blue with one.
  const memosByColor = computed(() => {
    const colors = new Set(memoList.value.map(memo => memo.color))
    return new Map([...colors].map(color => [color, memoList.value.filter(memo => memo.color === color)]))
  })
  const pinnedMemos = computed(() => sortMemos(memoList.value).pinned)
  const searchResults = computed(() => searchMemos(memoList.value, searchKeyword.value))
  const memoStats = computed(() => {
    const total = memoList.value.length
    const pinned = pinnedMemos.value.length
    return { total, pinned, unpinned: total - pinned }
  })

  // The keyword is shared, so this also changes `searchResults` for whoever shows them. The
  // computed value is worked out afresh when read, so the new keyword already counts in what is
  // returned.
  function search(keyword: string) {
    searchKeyword.value = keyword
    return searchResults.value
  }
  /** Whether the memo is pinned now. */
  async function togglePin(id: Id) {
    const memo = memos.find(id)
    // An id that isn't in the list sends nothing and ends as `false`. Otherwise the answer comes
    // from the saved record, not from the value that was sent.
    const saved = memo && (await memos.update({ id, isPinned: !memo.isPinned }))
    return saved?.isPinned ?? false
  }

  function resetState() {
    memos.reset()
    searchKeyword.value = ''
  }

  return {
    memoList,
    currentMemo: memos.current,
    loading: memos.loading,
    failed: memos.failed,
    findMemo: memos.find,
    searchKeyword,
    memosByColor,
    pinnedMemos,
    searchResults,
    memoStats,
    setMemos: memos.setRecords,
    fetchMemoList: memos.fetchList,
    openMemoList: memos.openList,
    fetchMemoDetail: memos.fetchDetail,
    createMemo: memos.create,
    updateMemo: memos.update,
    deleteMemo: memos.remove,
    togglePin,
    searchMemos: search,
    resetState,
  }
})

export default useMemoStore
