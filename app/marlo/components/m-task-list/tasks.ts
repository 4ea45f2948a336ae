import type { SyncState } from '#core/change'
import type { Task } from '#core/task'
import type { Tone } from '../m-badge/tone'

export type ListedTask = Task & SyncState
/** What a page calls a priority. */
export type Badge = { text: string; tone: Tone } | undefined
