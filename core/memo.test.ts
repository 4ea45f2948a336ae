/*
 * Pins down how memos are cleaned, sent, searched, sorted and dated, with the list below run
 * through normalizeMemo before it is searched or sorted.
 */
import { expect, test } from 'vitest'
import { buildMemoPayload, memoColor, memoTime, normalizeMemo, searchMemos, sortMemos } from './memo'

test.each([
  ['red', '#FEE2E2'],
  ['#FCE7F3', '#FCE7F3'],
  ['', '#FEF3C7'],
])('a memo coloured "%s" shows %s', (color, shown) => expect(memoColor(color)).toBe(shown))

test('a memo is cleaned once, and sent in the same form each time', () => {
  const memo = normalizeMemo({ id: 1, tags: 'a, b' })
  expect(memo).toMatchObject({ color: '#FEF3C7', category: 'default', isPinned: false, tags: ['a', 'b'] })
  // Cleaning a clean memo must change nothing, though its tags are a list by now and no longer a
  // text.
  expect(normalizeMemo(memo)).toEqual(memo)
  const payload = { title: 'a', color: '#FEF3C7', tags: 'x', isPinned: false }
  expect(buildMemoPayload({ title: ' a ', tags: [' x ', ''] })).toMatchObject(payload)
})

const memos = [
  { title: '会议', content: 'q2 目标', createTime: '2027-01-01T09:30:00' },
  { title: 'Q2 预算', createTime: '2027-01-03T08:00:00', isPinned: true },
  { title: '买菜', createTime: '2027-01-02T08:00:00' },
  { title: '没有时间' },
].map(normalizeMemo)
const titles = (list: typeof memos) => list.map(({ title }) => title)

test('memos are found by title and content, and stand newest first, the pinned ones apart', () => {
  // The search ignores case and the space around the words, and leaves the order of the list as it
  // was.
  expect(titles(searchMemos(memos, ' q2'))).toEqual(['会议', 'Q2 预算'])
  const { pinned, others } = sortMemos(searchMemos(memos, ''))
  // An empty search keeps every memo. The one without a createTime sorts last among the others,
  // yet shows 刚刚 below.
  expect([titles(pinned), titles(others)]).toEqual([['Q2 预算'], ['买菜', '会议', '没有时间']])
  expect(memos.map(memo => memoTime(memo, '2027-06-01'))).toEqual([
    '1月1日 09:30',
    '1月3日 08:00',
    '1月2日 08:00',
    '刚刚',
  ])
})
