/*
 * Describes memos with a list of tags, where a tap pins or unpins one.
 */
import type { LivedKind } from '../chance'

export default {
  uses: 'memo memoList createMemo updateMemo deleteMemo',
  texts: ['title', 'content'],
  sees: ['isPinned'],
  lists: { tags: text => text },
  taps: ({ store }, { id }) => store('memo').togglePin!(id),
} satisfies LivedKind
