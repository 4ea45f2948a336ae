import type { DeclaredKind } from '../kinds'

export default { label: '专注', counter: '次', icon: 'focus' } satisfies DeclaredKind
