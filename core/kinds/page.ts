import type { DeclaredKind } from '../kinds'

export default { label: '页面', icon: 'workspace', list: 'pages' } satisfies DeclaredKind
