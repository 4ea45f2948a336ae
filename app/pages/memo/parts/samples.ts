import { reactive } from 'vue'
import { type Memo, normalizeMemo, sampleMemos } from '#core/memo'
import type { Draft, Id } from '#core/value'
import { today } from '@/marlo/helper/today'

/** In place of the store for those who aren't signed in: a few memos to try the list with, kept nowhere. */
export function sampleStore() {
  const store = reactive({
    memoList: sampleMemos(today.value),
    async createMemo(memo: Draft<Memo>) {
      const now = Date.now()
      const made = normalizeMemo({ ...memo, id: `prototype-memo-${now}`, createTime: now })
      store.memoList = [made, ...store.memoList]
      return made
    },
    async updateMemo(memo: Draft<Memo>) {
      store.memoList = store.memoList.map(each => (each.id === memo.id ? normalizeMemo({ ...each, ...memo }) : each))
      return store.memoList.find(({ id }) => id === memo.id)
    },
    async togglePin(id: Id) {
      await store.updateMemo({ id, isPinned: !store.memoList.find(each => each.id === id)?.isPinned })
    },
    async deleteMemo(id: Id) {
      store.memoList = store.memoList.filter(each => each.id !== id)
      return true
    },
  })
  return store
}
