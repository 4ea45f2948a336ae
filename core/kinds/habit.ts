/*
 * Declares habits, which take their check-ins along as parts of them.
 */
import type { DeclaredKind } from '../kinds'

export default { label: '习惯', icon: 'habit', list: 'habits' } satisfies DeclaredKind
