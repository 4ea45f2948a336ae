/*
 * Declares workspaces, whose parts are pages and, through these, blocks.
 */
import type { DeclaredKind } from '../kinds'

export default { label: '工作空间', icon: 'workspace', list: 'workspaces' } satisfies DeclaredKind
