/*
 * Declares blocks that go with their page or with the block around them.
 */
import type { DeclaredKind } from '../kinds'

export default {
  label: '内容块',
  icon: 'workspace',
  list: 'blocks',
  names: { pageId: 'page', parentBlockId: 'block' },
  partOf: ['pageId', 'parentBlockId'],
} satisfies DeclaredKind
