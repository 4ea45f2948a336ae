/*
 * Declares diaries, listed by `createTime`, whose pictures and voice memos count as written by
 * hand.
 */
import type { DeclaredKind } from '../kinds'

export default {
  label: '日记',
  counter: '篇',
  icon: 'diary',
  list: 'diaries',
  newest: 'createTime',
  trash: 5,
  byHand: ['imageUrls', 'voiceMemos'],
  files: ['imageUrls', 'audioUrl', 'path'],
} satisfies DeclaredKind
