import type { DeclaredKind } from '../kinds'

export default { label: '考试', icon: 'schedule', list: 'exams' } satisfies DeclaredKind
