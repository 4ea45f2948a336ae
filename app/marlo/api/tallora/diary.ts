/*
 * Declares the diary requests and adds two results computed on the device, the mood statistics and
 * the search. Both get their rows from `diaries`, which calls `getDiaryList` and passes on the
 * caller's options. That helper names `DiaryApi` above its declaration, which works because it
 * runs only once a method is called. Pictures and exports don't go through the table but through
 * `sendFile` and the download function of `ExportApi`.
 */
import type { Envelope, Fields } from '#core/value'
import { fieldsOf, isOk, joinList, rowsOf, toNumber } from '#core/value'
import type { CallOptions } from '@/marlo/request'
import { sendFile } from '@/marlo/request/direct'
import { del, fields, get, post, productApi, put } from '../table'
import { ExportApi } from './export'

/**
 * One row for each distinct mood. Shares are rounded one by one, so they need not add up to 100:
 * three moods with one diary each give 33.3 three times, 99.9 in all.
 */
interface MoodCount {
  mood: number
  count: number
  percentage: number
}

/** The diaries that a computation on the device stands on; none when they can't be had. */
async function diaries(filter?: Fields, options?: CallOptions) {
  const reply = await DiaryApi.getDiaryList(filter, options)
  // A refusal turns into an empty list here, so the methods built on this answer code 0 with no
  // rows.
  return isOk(reply) ? rowsOf(reply.data).map(fieldsOf) : []
}

/**
 * `getTimeline` and `getDiaryList` are the same request under two names, so a change of the route
 * concerns both.
 */
export const DiaryApi = productApi({
  getDiaryList: get('/tallora/diary/list', { query: fields, loading: '加载中...' }),
  getDiaryDetail: get('/tallora/diary/detail?id=<id>'),
  createDiary: post('/tallora/diary/create', { body: fields, toast: '保存成功' }),
  updateDiary: put('/tallora/diary/update', { body: fields, toast: '更新成功' }),
  deleteDiary: del('/tallora/diary/delete?id=<id>', { toast: '删除成功' }),
  getTimeline: get('/tallora/diary/list', { query: fields, loading: '加载中...' }),
  async getMoodStats(filter?: Fields, options?: CallOptions): Promise<Envelope<MoodCount[]>> {
    // Moods are made numbers before they are compared, so 3 and '3' fall into one group and a
    // missing mood counts as 0.
    const moods = (await diaries(filter, options)).map(({ mood }) => toNumber(mood))
    // The set leaves each mood once. The sort needs its comparer, because the default one orders
    // as text and would put 10 before 2.
    const data = [...new Set(moods)]
      .sort((a, b) => a - b)
      .map(mood => {
        const count = moods.filter(each => each === mood).length
        // Multiplying by 1000, rounding and dividing by 10 keeps one decimal: 1 of 3 becomes
        // 333.3, then 333, then 33.3. The length can't be 0 here, since without moods there is
        // nothing to map.
        return { mood, count, percentage: Math.round((count / moods.length) * 1000) / 10 }
      })
    return { code: 0, msg: '', data }
  },
  async searchDiary(keyword = '', options?: CallOptions): Promise<Envelope<Fields[]>> {
    // Trimmed and lowered once for all rows. A blank keyword becomes an empty word, which is
    // contained in any text, so the whole list comes back.
    const word = keyword.trim().toLowerCase()
    // One match among title, content and tags is enough. `joinList` makes text of each field
    // first, as `toLowerCase` needs a string and a field may be absent.
    const data = (await diaries({}, options)).filter(({ title, content, tags }) =>
      [title, content, tags].some(text => joinList(text).toLowerCase().includes(word)),
    )
    return { code: 0, msg: '', data }
  },
  getDiaryByDate: get('/tallora/diary/by-date?diaryDate=<diaryDate>', { loading: true }),
  /** Rejects with the server's refusal, or with what stopped the transfer. */
  async uploadImage(file: string) {
    const reply = await sendFile<string>('/infra/file/upload', file, { directory: 'diary' })
    // `sendFile` can resolve with a failed reply, marked by `error` 1, so without this check a
    // failed upload would look like a success to the caller.
    if (reply.error === 1) throw reply
    return reply
  },
  exportDiary: ExportApi.exportDiaries,
  /** The diaries from one day to another, both included. */
  getDiaryCalendar: get('/tallora/diary/calendar', { query: ['startDate', 'endDate'], loading: '加载中...' }),
})

export default DiaryApi
