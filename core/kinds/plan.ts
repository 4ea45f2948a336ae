/*
 * Declares plans, which name no other records and are never sorted by a date.
 */
import type { DeclaredKind } from '../kinds'

export default { label: '规划', icon: 'goal', list: 'plans' } satisfies DeclaredKind
