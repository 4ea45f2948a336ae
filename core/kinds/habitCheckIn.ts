import type { DeclaredKind } from '../kinds'

export default { label: '打卡', counter: '次', icon: 'habit', list: 'habitCheckIns' } satisfies DeclaredKind
