/*
 * Describes workspaces, by two texts and whether they are favorites, without taps.
 */
import type { LivedKind } from '../chance'

export default {
  uses: 'workspace workspaceList createWorkspace updateWorkspace deleteWorkspace',
  texts: ['name', 'description'],
  sees: ['isFavorite'],
} satisfies LivedKind
