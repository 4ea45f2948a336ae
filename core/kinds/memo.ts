/*
 * Declares memos, which `trash: 2` puts behind the tasks in `declaredKinds`.
 */
import type { DeclaredKind } from '../kinds'

export default { label: '备忘录', counter: '条', icon: 'memo', list: 'memos', trash: 2 } satisfies DeclaredKind
