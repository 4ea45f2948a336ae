import type { DeclaredKind } from '../kinds'

export default { label: '备忘录', icon: 'memo', list: 'memos', trash: 2 } satisfies DeclaredKind
