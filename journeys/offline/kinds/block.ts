/*
 * Describes blocks, which are kept in the workspace store, without taps.
 */
import type { LivedKind } from '../chance'

export default {
  uses: 'workspace blockList createBlock updateBlock deleteBlock',
  texts: ['content'],
  sees: ['isChecked', 'blockType'],
} satisfies LivedKind
