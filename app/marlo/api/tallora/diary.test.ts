/*
 * Checks the two `DiaryApi` methods that compute on the device, the mood statistics and the
 * search, against canned replies. Both request modules are mocked, so nothing goes over the
 * network. `answer` sets the reply that following calls get until it is set again.
 */
import { expect, test, vi } from 'vitest'
import { request } from '@/marlo/request'
import { DiaryApi } from './diary'

// Vitest hoists these mocks above the imports, so `DiaryApi` is built on the mocked `request`.
vi.mock('@/marlo/request', () => ({ request: vi.fn() }))
// The diary module needs `sendFile` itself and `fetchFile` by way of `ExportApi`, hence both
// names.
vi.mock('@/marlo/request/direct', () => ({ sendFile: vi.fn(), fetchFile: vi.fn() }))

const answer = (data: unknown, code = 0) => vi.mocked(request).mockResolvedValue({ code, msg: '', data })

test('moods are counted by their code, a missing one as 0', async () => {
  // The moods read as 5, 3, 0 and 3, since the text '3' counts as the number. The list comes
  // wrapped in an object here and bare further down; both forms must work.
  answer({ list: [{ mood: 5 }, { mood: 3 }, {}, { mood: '3' }], total: 4 })
  expect((await DiaryApi.getMoodStats()).data).toEqual([
    { mood: 0, count: 1, percentage: 25 },
    { mood: 3, count: 2, percentage: 50 },
    { mood: 5, count: 1, percentage: 25 },
  ])
  // One of three is 33.3 percent and two of three 66.7, which pins the rounding to one decimal.
  answer([{ mood: 1 }, { mood: 2 }, { mood: 2 }])
  expect((await DiaryApi.getMoodStats()).data.map(({ percentage }) => percentage)).toEqual([33.3, 66.7])
  // A refused list gives empty statistics under code 0, not an error.
  answer(null, 500)
  expect(await DiaryApi.getMoodStats()).toMatchObject({ code: 0, data: [] })
})

test('a search looks into title, content and tags, whatever the case of letters', async () => {
  const diaries = [{ id: 1, title: 'Trip' }, { id: 2, content: 'a long trip' }, { id: 3, tags: 'home,trip' }, { id: 4 }]
  answer(diaries)
  const found = async (word?: string) => (await DiaryApi.searchDiary(word)).data.map(({ id }) => id)
  expect(await found(' TRIP ')).toEqual([1, 2, 3])
  // A blank word finds everything, even diary 4, which has no text at all.
  expect(await found('   ')).toEqual([1, 2, 3, 4])
  // Guards against absent fields being turned into the text 'undefined', which would make diary 4
  // match.
  expect(await found('undefined')).toEqual([])
})
