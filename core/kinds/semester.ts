/*
 * Declares semesters, where one that begins ends another, so their changes keep their order.
 */
import type { DeclaredKind } from '../kinds'

export default { label: '学期', icon: 'schedule', list: 'semesters', endsOthers: true } satisfies DeclaredKind
