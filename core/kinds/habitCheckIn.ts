import type { DeclaredKind } from '../kinds'

export default { label: '打卡', icon: 'habit', list: 'habitCheckIns' } satisfies DeclaredKind
