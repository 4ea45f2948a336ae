import type { DeclaredKind } from '../kinds'

export default { label: '专注', icon: 'focus' } satisfies DeclaredKind
