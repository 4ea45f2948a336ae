import type { DeclaredKind } from '../kinds'

export default { label: '作业', icon: 'schedule', list: 'assignments' } satisfies DeclaredKind
