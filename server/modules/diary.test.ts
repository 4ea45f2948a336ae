/*
 * Checks the order of diary entries, how an entry moves when its day is changed, and what the
 * trash calls it.
 */
import { expect, test } from 'vitest'
import { buildDiaryPayload } from '#core/diary'
import { startServer } from '../testing'

const { person } = await startServer()

test('entries stand by their own day, several may share one, and recordings travel with them', async () => {
  const user = await person()
  const voiceMemos = ['a', 'b'].map(id => ({
    id,
    path: `/${id}.mp3`,
    duration: 900,
    transcription: '',
    createTime: '',
  }))
  const make = async (diaryDate: string, fields = {}) =>
    (await user<number>('POST /tallora/diary/create', buildDiaryPayload({ diaryDate, content: '内容', ...fields })))
      .data
  const first = await make('2027-01-02', { voiceMemos })
  // Same day and same words on purpose: it must become an entry of its own.
  const twin = await make('2027-01-02')
  const later = await make('2027-01-03')
  const list = async () => (await user<{ id: number }[]>('GET /tallora/diary/list')).data
  // Later days come first, and within a day the entry that was made last.
  expect((await list()).map(({ id }) => id)).toEqual([later, twin, first])
  expect((await list())[2]).toMatchObject({ voiceMemos, audioUrl: '/a.mp3' })

  // Splits the time of creation into day and clock, to check each by itself.
  const clock = async () =>
    (await user<{ createTime: string }>(`GET /tallora/diary/detail?id=${later}`)).data.createTime.split('T')
  const [, time] = await clock()
  await user('PUT /tallora/diary/update', { id: later, diaryDate: '2027-01-01' })
  // The day part follows diaryDate while the clock stays, which also moves the entry to the end of
  // the list.
  expect(await clock()).toEqual(['2027-01-01', time])
  expect((await list()).map(({ id }) => id)).toEqual([twin, first, later])

  await user(`DELETE /tallora/diary/delete?id=${later}`)
  expect((await user('GET /tallora/trash?dataType=5')).data).toMatchObject([{ dataTitle: '内容' }])
})
