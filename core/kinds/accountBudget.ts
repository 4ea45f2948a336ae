import type { DeclaredKind } from '../kinds'

export default { label: '预算', counter: '项', icon: 'account', list: 'budgets' } satisfies DeclaredKind
