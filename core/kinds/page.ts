/*
 * Declares pages that go with their workspace or parent page and take their blocks along.
 */
import type { DeclaredKind } from '../kinds'

export default {
  label: '页面',
  icon: 'workspace',
  list: 'pages',
  names: { workspaceId: 'workspace', parentId: 'page' },
  partOf: ['workspaceId', 'parentId'],
} satisfies DeclaredKind
