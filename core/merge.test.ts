/*
 * Checks how two changed versions of a list become one, given what stood there before. Things with
 * an id are matched by it, others by their name or type and a running number, so the data below
 * comes both with and without ids. A table covers what is added, taken away, ticked and renamed,
 * and a last test limits the time for many equal entries.
 */
import { expect, test } from 'vitest'
import { merged, withOwnIds } from './merge'

/**
 * These two have no id, so `merged` knows them by their titles.
 */
const [rice, oil] = [
  { title: '米', completed: false },
  { title: '油', completed: false },
]
const bought = { ...rice, completed: true }
/**
 * The ids come from these first titles and stay when a title changes.
 */
const [eggs, milk] = withOwnIds([
  { title: '鸡蛋', completed: false },
  { title: '牛奶', completed: false },
])
/**
 * Still the same thing as `eggs`, since the spread keeps its id; by its title alone it would count
 * as another one.
 */
const tenEggs = { ...eggs, title: '鸡蛋10个' }
/**
 * Actions have no name of their own and are told apart by type and number. With ids, `wash` stays
 * the second even after `buy` is gone; without them it would become the first and be taken for
 * `buy`.
 */
const [buy, wash] = withOwnIds(['买', '洗'].map(title => ({ type: 'task', config: { title } })))

// The result follows the newer list's order, and what only the older has goes behind the thing it
// followed there: 钱 comes right after 家, before 书. Something known before and missing on one side
// is dropped, unless the other side wrote new text in it: the renamed eggs stay, the milk that was
// only ticked goes.
test.each<[what: string, before: unknown, older: unknown, newer: unknown, both: unknown]>([
  ['each added one', ['家'], ['家', '钱'], ['家', '书'], ['家', '钱', '书']],
  ['each took one away', ['家', '钱', '书'], ['钱', '书'], ['家', '钱'], ['钱']],
  ['both added the same', [], ['家'], ['家', '钱'], ['家', '钱']],
  ['only one changed anything, its order say', ['家', '钱'], ['钱', '家'], ['家', '钱'], ['钱', '家']],
  ['one ticked what the other gave a time', [rice], [bought], [{ ...rice, at: 8 }], [{ ...bought, at: 8 }]],
  ['one ticked, the other added', [rice], [bought], [oil, rice], [oil, bought]],
  ['two things have the same name', [rice], [rice, rice], [rice, oil], [rice, rice, oil]],
  [
    'one ticked what the other renamed',
    [eggs],
    [{ ...eggs, completed: true }],
    [tenEggs],
    [{ ...tenEggs, completed: true }],
  ],
  [
    'one took away what the other renamed, or only ticked',
    [eggs, milk],
    [tenEggs, { ...milk, completed: true }],
    [],
    [tenEggs],
  ],
  [
    'one renamed a thing and added another under its first name',
    [eggs],
    [{ ...eggs, completed: true }],
    withOwnIds([tenEggs, { title: '鸡蛋', completed: false }]),
    [{ ...tenEggs, completed: true }, expect.objectContaining({ title: '鸡蛋', completed: false })],
  ],
  [
    'an app that is still open from before knows no ids',
    [{ title: '鸡蛋', completed: false }],
    [tenEggs],
    [{ title: '鸡蛋', completed: true }],
    [{ ...tenEggs, completed: true }],
  ],
  [
    'one took away the first action of a rule, the other changed the second',
    [buy, wash],
    [wash],
    [buy, { ...wash, config: { title: '洗车' } }],
    [{ ...wash, config: { title: '洗车' } }],
  ],
  [
    'each changed an action of a rule, and added one',
    [{ type: 'memo', config: { content: '水' } }],
    [
      { type: 'memo', config: { content: '茶' } },
      { type: 'task', config: { title: '买' } },
    ],
    [
      { type: 'memo', config: { content: '水' } },
      { type: 'task', config: { title: '洗' } },
    ],
    [
      { type: 'memo', config: { content: '茶' } },
      { type: 'task', config: { title: '买' } },
      { type: 'task', config: { title: '洗' } },
    ],
  ],
  [
    "an earlier version of a rule is brought back: its action isn't there twice",
    '',
    [{ type: 'task', config: { title: '买' } }],
    [{ type: 'task', config: { title: '洗' } }],
    [{ type: 'task', config: { title: '洗' } }],
  ],
  [
    'a record of things',
    { a: ['1'], b: '' },
    { a: ['1', '2'], b: '' },
    { a: ['1'], b: '多' },
    { a: ['1', '2'], b: '多' },
  ],
])('%s', (_, before, older, newer, both) => expect(merged(before, older, newer)).toEqual(both))

test('however many are alike, it takes as long as there are things', () => {
  const start = performance.now()
  const [some, more] = [5000, 10_000].map(count => Array(count).fill('家'))
  // The 5,000 that only the older list has stand behind the last 家 that both share, so 书 ends up
  // after them.
  expect(merged(some, more, [...some!, '书'])).toEqual([...more!, '书'])
  // Numbering equal names by searching from 1 each time would take some 50 million steps for
  // 10,000 of them.
  expect(performance.now() - start).toBeLessThan(1000)
})
