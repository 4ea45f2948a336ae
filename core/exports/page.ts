/*
 * Gives a page one spreadsheet row, with its tree of blocks written as indented text in a single
 * cell.
 */
import type { Exported } from '../export'
import { sameId } from '../value'
import { type Block, blocksIn, blockTitle, type Workspace, type WorkspacePage } from '../workspace'

/** Line by line, as it stands on the page. */
function linesOf(blocks: readonly Block[], parent?: Block, indent = ''): string[] {
  // The first call has no parent; each level below adds two spaces, so a grandchild of a top block
  // is indented by four.
  return blocksIn(blocks, parent?.id).flatMap(block => [
    indent + blockTitle(block),
    ...linesOf(blocks, block, `${indent}  `),
  ])
}

export default {
  row: (page, { workspaces = [], blocks = [] }) => ({
    空间: (workspaces as readonly Workspace[]).find(({ id }) => sameId(id, page.workspaceId))?.name,
    标题: page.title,
    内容: linesOf((blocks as readonly Block[]).filter(({ pageId }) => sameId(pageId, page.id))).join('\n'),
  }),
} satisfies Exported<WorkspacePage>
