/*
 * Checks how blocks, pages and spaces are ordered, numbered, dated and named. Records go through
 * the normalizers first, so the tests also cover the defaults those fill in. The test of two
 * devices simulates writing with a fixed clock, and its places come from one `Row` per device.
 */
import { expect, test } from 'vitest'
import {
  blocksIn,
  blockTitle,
  lastPlace,
  lastWritten,
  listNumbers,
  normalizeBlock,
  normalizeWorkspace,
  normalizeWorkspacePage,
  Row,
  sortWorkspaces,
  toWorkspacePayload,
} from './workspace'

/**
 * Parent 0 is normalized to null, so such a block stands on the page itself.
 */
const list = (id: number | string, sortOrder: number, blockType = 'numbered_list', parentBlockId = 0) =>
  normalizeBlock({ id, sortOrder, blockType, parentBlockId })

test('blocks stand in their places, a list counts on past other blocks, and the next one stands last', () => {
  const blocks = [list('temp_1', 3), list(4, 3), list(3, 2, 'text'), list(2, 1), list(5, 9, 'todo', 2)]
  const roots = blocksIn(blocks)
  // 4 and temp_1 share place 3; an id that is no number counts as Infinity and goes last.
  expect(roots.map(({ id }) => id)).toEqual([2, 3, 4, 'temp_1'])
  expect(listNumbers(roots)).toEqual([1, 1, 2, 3])
  expect([lastPlace(roots), lastPlace([]), blocksIn(blocks, '2').length]).toEqual([4, 0, 1])
})

test('a page is as new as what was last written on it', () => {
  const page = normalizeWorkspacePage({ createTime: '2027-01-01T09:00:00', updateTime: '2027-01-02T09:00:00' })
  const changed = normalizeBlock({ createTime: '2027-01-01T09:00:00', updateTime: '2027-01-03T09:00:00' })
  const onDevice = normalizeBlock({ createTime: '2027-01-04T09:00:00' })
  const days = [[], [changed], [onDevice, changed]].map(blocks => lastWritten(page, blocks).slice(0, 10))
  expect(days).toEqual(['2027-01-02', '2027-01-03', '2027-01-04'])
})

test.each([
  ['stay together where neither hears of the other', false, 'phone phone phone tablet tablet tablet'],
  ['stand last, below what is seen there', true, 'phone tablet phone tablet phone tablet'],
])('lines that two devices write at the end of one page %s', (_, isHeard, expected) => {
  const page = [list(1, 0), list(2, 1)]
  const together = [...page]
  const [phone, tablet] = ['phone', 'tablet'].map(name => ({ name, row: new Row(), seen: [...page] }))
  for (let i = 0; i < 3; i++)
    for (const [j, { name, row, seen }] of [phone!, tablet!].entries()) {
      // The tablet writes 5 seconds after the phone, so unheard rows start 5000 places apart and
      // three lines each can't meet.
      const now = 1_798_800_000_000 + 60_000 * i + j * 5000
      const place = () => row.next(isHeard ? together : seen, now)
      // The place given away leaves a gap, yet the row goes on: phone lines lie at its start plus
      // 0, 2 and 4.
      if (!isHeard) place() // for a line that is deleted at once
      const line = list(`${name} ${i}`, place())
      seen.push(line)
      together.push(line)
    }
  expect(blocksIn(together).map(({ id }) => String(id).split(' ')[0])).toEqual(['1', '2', ...expected.split(' ')])
})

// `constructor` is inherited by every plain object, so the lookup must not take it for a kind.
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
