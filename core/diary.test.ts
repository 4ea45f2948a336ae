/*
 * Entries built by `normalizeDiary` are sorted, looked up, counted and merged, mostly from one
 * shared list of four on three days. The list is deliberately out of order, so a function that
 * relied on its order would show.
 */
import { expect, test } from 'vitest'
import {
  type Diary,
  diaryOfDay,
  diaryStreak,
  dominantMood,
  formatTime,
  moodOf,
  newestFirst,
  normalizeDiary,
  ownTitle,
  revealPause,
  weatherCodeOf,
  withAdded,
} from './diary'
import { splitTags } from './value'

/**
 * The id doubles as the hour of the first save, so it must be a single digit. Only that clock time
 * survives: `normalizeDiary` puts it on `diaryDate`.
 */
const diary = (id: number, diaryDate: string, fields: Partial<Diary> = {}) =>
  normalizeDiary({ id, diaryDate, createTime: `2027-01-09T0${id}:00:00`, ...fields })

const diaries = [
  diary(1, '2027-01-07', { mood: 4 }),
  diary(2, '2027-01-09', { mood: 7 }),
  diary(3, '2027-01-08', { mood: 7 }),
  diary(4, '2027-01-09', { mood: 4 }),
]

test('entries are sorted by their day and the time of their first save, whenever they were written', () => {
  // Entries 4 and 2 share a day, and 04:00 comes before 02:00 when the newest is first.
  expect(newestFirst(diaries).map(({ id }) => id)).toEqual([4, 2, 3, 1])
  expect(diaries[0]?.createTime).toBe('2027-01-07T01:00:00')
  expect(diaryOfDay(diaries, '2027-01-08')?.id).toBe(3)
  // The id is a number and the exception a text; they still match, because both are compared as
  // texts.
  expect(diaryOfDay(diaries, '2027-01-08', '3')).toBeUndefined()
})

test('the streak ends at the first day without an entry, and the lower of equal moods leads', () => {
  // The 10th has no entry, so counting from there stops at once.
  expect(['2027-01-09', '2027-01-10'].map(today => diaryStreak(diaries, today))).toEqual([3, 0])
  // Moods 4 and 7 occur twice each, so 4 leads; without the first entry 7 leads by two to one. No
  // entries give the default 3.
  expect([dominantMood(diaries), dominantMood(diaries.slice(1)), dominantMood([])]).toEqual([4, 7, 3])
})

test('each mood has one face, and a strange code a harmless one', () => {
  expect([4, 7, 10, 0, 99].map(mood => moodOf(mood).face)).toEqual(['😄', '😠', '😔', '😊', '😊'])
  expect(weatherCodeOf('雷雨')).toBe(7)
})

test('an entry without a title is called by its beginning, which is no title of its own', () => {
  const untitled = normalizeDiary({ content: '今天'.repeat(20) })
  expect([untitled.title.length, ownTitle(untitled), ownTitle({ ...untitled, title: '旅行' })]).toEqual([
    18,
    '',
    '旅行',
  ])
})

test('what is added to an entry loses nothing, and takes nothing from it', () => {
  const [first, second] = [
    diary(1, '2027-01-09', { content: '早上', title: '晴', images: ['/a.png'], tags: ['家'], mood: 2 }),
    diary(2, '2027-01-09', { content: '晚上', title: '雨', images: ['/b.png'], tags: ['家', '雨'] }),
  ]
  // The first entry keeps its own title, so the second one's title moves into the text instead of
  // being lost.
  expect(withAdded(first!, second!)).toMatchObject({
    id: 1,
    title: '晴',
    content: '早上\n\n雨\n\n晚上',
    images: ['/a.png', '/b.png'],
    tags: ['家', '雨'],
  })
  // Here the title equals the beginning of the content and counts as none. The other title takes
  // its place and isn't repeated in the text.
  expect(withAdded({ ...first!, title: '早上' }, second!)).toMatchObject({ title: '雨', content: '早上\n\n晚上' })
})

test('texts are read and shown as people write them', () => {
  expect(splitTags('  旅行  美食　心情、家，')).toEqual(['旅行', '美食', '心情', '家'])
  expect([0, 75.9, NaN].map(formatTime)).toEqual(['0:00', '1:15', '0:00'])
  expect([...'好，。'].map(revealPause)).toEqual([30, 30, 90])
})
