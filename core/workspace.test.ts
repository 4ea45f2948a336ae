import { expect, test } from 'vitest'
import {
  blocksIn,
  blockTitle,
  lastPlace,
  listNumbers,
  normalizeBlock,
  normalizeWorkspace,
  sortWorkspaces,
  toWorkspacePayload,
} from './workspace'

const list = (id: number | string, sortOrder: number, blockType = 'numbered_list', parentBlockId = 0) =>
  normalizeBlock({ id, sortOrder, blockType, parentBlockId })

test('blocks stand in their places, a list counts on past other blocks, and the next one stands last', () => {
  const blocks = [list('temp_1', 3), list(4, 3), list(3, 2, 'text'), list(2, 1), list(5, 9, 'todo', 2)]
  const roots = blocksIn(blocks)
  expect(roots.map(({ id }) => id)).toEqual([2, 3, 4, 'temp_1'])
  expect(listNumbers(roots)).toEqual([1, 1, 2, 3])
  expect([lastPlace(roots), lastPlace([]), blocksIn(blocks, '2').length]).toEqual([4, 0, 1])
})

test.each([
  [{ blockType: 'todo', content: ' ' }, '待办事项'],
  [{ blockType: 'constructor', content: '' }, '内容块'],
  [{ blockType: 'divider', content: '—' }, '—'],
])('%o is called %s', (block, title) => {
  expect(blockTitle(block)).toBe(title)
})

test('a space is sent with a trimmed name, and favourites stand first', () => {
  expect(toWorkspacePayload({ name: ' 旅行 ', templateId: 0 })).toMatchObject({ name: '旅行', templateId: null })
  const spaces = [
    normalizeWorkspace({ id: 1, sortOrder: 1 }),
    normalizeWorkspace({ id: 2, sortOrder: 5, isFavorite: 1 }),
  ]
  expect(sortWorkspaces(spaces).map(({ id }) => id)).toEqual([2, 1])
})
