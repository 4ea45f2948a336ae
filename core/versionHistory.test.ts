import { expect, test } from 'vitest'
import { normalizeTask } from './task'
import { type VersionRecord, versionTime, versionWords, withVersion } from './versionHistory'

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
  const keep = (most: number) =>
    made.reduce<VersionRecord[]>((list, each) => withVersion(list, each, { days: 30, most }), [])
  expect(keep(100).map(({ id, version }) => [id, version])).toEqual([
    ['c', 3],
    ['other', 1],
    ['b', 2],
  ])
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
  expect(read({ title: '转账', description: '转账' })).toEqual([['描述', '转账']])
  expect(read(snapshotData)).toEqual([
    ['标题', '交房租'],
    ['描述', '转账'],
    ['标签', '家、钱'],
  ])
})

test.each([
  ['2027-01-31T08:05:00', '今天 08:05'],
  ['2027-01-30T23:59:00', '昨天 23:59'],
  ['2027-01-25T08:05:00', '星期一 08:05'],
  ['2027-01-24T08:05:00', '2027-01-24 08:05'],
  ['', ''],
])('%s was %s', (at, text) => expect(versionTime(at, '2027-01-31')).toBe(text))
