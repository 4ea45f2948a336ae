/*
 * Declares a kind without `newest`, so its list stands by id, the highest first.
 */
import type { DeclaredKind } from '../kinds'

export default { label: '纪念日', icon: 'countdown', list: 'countdowns', trash: 3 } satisfies DeclaredKind
