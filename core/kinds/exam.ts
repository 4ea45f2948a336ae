import type { DeclaredKind } from '../kinds'

export default { label: '考试', counter: '场', icon: 'schedule', list: 'exams' } satisfies DeclaredKind
