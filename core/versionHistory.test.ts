/*
 * Follows versions from being added to being shown and brought back. A small factory makes them
 * without a number, since withVersion gives the number; where a test needs a finished version, it
 * adds one by hand. The last table fixes how the time of a version reads on a given day.
 */
import { expect, test } from 'vitest'
import { normalizeTask } from './task'
import { type VersionRecord, versionFields, versionTime, versionWords, withVersion } from './versionHistory'

const version = (id: string, createdAt: string, dataId = 5): Omit<VersionRecord, 'version'> => {
  return { id, createdAt, dataId, dataType: 'tasks', snapshotData: {}, snapshotReason: 'before_edit', deviceId: 'a' }
}
test('versions leave after their days, and the oldest of a record that has too many', () => {
  const made = [
    version('a', '2027-01-01T00:00:00.000Z'),
    version('b', '2027-01-01T00:00:01.000Z'),
    version('other', '2027-01-02T00:00:00.000Z', 6),
    version('c', '2027-01-31T00:00:00.000Z'),
  ]
  // Adds them one after another, oldest first, as edits would, so each step sees what the one
  // before it left.
  const keep = (most: number) =>
    made.reduce<VersionRecord[]>((list, each) => withVersion(list, each, { days: 30, most }), [])
  // Exactly 30 days before c is the limit itself, and a stands on it: it leaves, while b, one
  // second younger, stays.
  expect(keep(100).map(({ id, version }) => [id, version])).toEqual([
    ['c', 3],
    ['other', 1],
    ['b', 2],
  ])
  // The number continues from the newest version before it, even though b itself leaves in the
  // same step: c is 3, not 1. The other record has its own count and its own limit.
  expect(keep(1).map(({ id, version }) => [id, version])).toEqual([
    ['c', 3],
    ['other', 1],
  ])
})

test('a version shows what was written into its record', () => {
  const snapshotData = { ...normalizeTask({ title: '交房租', description: '转账', tags: '家,钱' }) }
  const read = (snapshotData: object) =>
    versionWords({ ...version('a', ''), version: 1, snapshotData: { ...snapshotData } }).map(({ name, text }) => [
      name,
      text,
    ])
  const actions = '[{"type":"create_task","config":{"title":"浇花"}}]'
  // With names given, a JSON text is opened and searched for texts; the value under "type" is
  // passed over, so create_task doesn't show.
  const rule = { ...version('a', ''), version: 0, snapshotData: { actions }, names: { actions: '动作' } }
  expect(versionWords(rule)).toMatchObject([{ name: '动作', text: '浇花' }])
  // This title is only the beginning of the description, so it is left out.
  expect(read({ title: '转账', description: '转账' })).toEqual([['描述', '转账']])
  expect(read(snapshotData)).toEqual([
    ['标题', '交房租'],
    ['描述', '转账'],
    ['标签', '家、钱'],
  ])
})

test('a record comes back as it was, but for what has happened to it since', () => {
  const brought = (dataType: string, snapshotData: object, now: object) =>
    versionFields({ ...version('a', ''), version: 1, dataType, snapshotData: { ...snapshotData } }, { ...now })
  const diary = { mood: 2, images: ['/a.png'], voiceMemos: [{ id: '1' }] }
  expect(brought('diaries', { id: 5, content: '旧', ...diary }, { content: '新' })).toEqual({ content: '旧', ...diary })
  const goal = { id: 5, title: '跑步', targetValue: 10, currentValue: 1, checkinRecords: ['2027-01-01'], status: 0 }
  // The status is the same on both sides, so all fields come back except the id, progress,
  // check-ins and status.
  expect(brought('goals', goal, { ...goal, currentValue: 2 })).toEqual({ title: '跑步', targetValue: 10 })
  const task = normalizeTask({ title: '浇花', repeatType: 1, status: 0 }) // its rule is the next one's by now
  expect(brought('tasks', task, { ...task, status: 2 })).toEqual({ title: '浇花', description: '', tags: [] })
})

// Six days back still has the name of its weekday; from seven on the date stands there.
test.each([
  ['2027-01-31T08:05:00', '今天 08:05'],
  ['2027-01-30T23:59:00', '昨天 23:59'],
  ['2027-01-25T08:05:00', '星期一 08:05'],
  ['2027-01-24T08:05:00', '2027-01-24 08:05'],
  ['', ''],
])('%s was %s', (at, text) => expect(versionTime(at, '2027-01-31')).toBe(text))
