/*
 * Describes pages, which are kept in the workspace store, without taps.
 */
import type { LivedKind } from '../chance'

export default {
  uses: 'workspace pageList createPage updatePage deletePage',
  texts: ['title'],
  sees: ['isFavorite'],
} satisfies LivedKind
