/*
 * Declares a kind without a trash number, so `trashCodeOf` gives 'dashboard' itself.
 */
import type { DeclaredKind } from '../kinds'

export default { label: '仪表板', icon: 'stats', list: 'dashboards' } satisfies DeclaredKind
