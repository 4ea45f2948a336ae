import type { DeclaredKind } from '../kinds'

export default { label: '作业', counter: '项', icon: 'schedule', list: 'assignments' } satisfies DeclaredKind
