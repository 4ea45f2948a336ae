import type { Envelope, Fields } from '#core/value'
import { fieldsOf, rowsOf } from '#core/value'
import { sendFile } from '@/marlo/request/direct'
import { del, fields, get, post, productApi, put } from '../table'
import { ExportApi } from './export'

interface MoodCount {
  mood: number
  count: number
  percentage: number
}

const textOf = (value: unknown) => String(value ?? '').toLowerCase()

/** The diaries that a computation on the device stands on; none when they can't be had. */
async function diaries(filter?: Fields) {
  const reply = await DiaryApi.getDiaryList(filter)
  return reply && reply.code === 0 ? rowsOf(reply.data).map(fieldsOf) : []
}

export const DiaryApi = productApi({
  getDiaryList: get('/tallora/diary/list', { query: fields, loading: '加载中...' }),
  getDiaryDetail: get('/tallora/diary/detail?id=<id>'),
  createDiary: post('/tallora/diary/create', { body: fields, toast: '保存成功' }),
  updateDiary: put('/tallora/diary/update', { body: fields, toast: '更新成功' }),
  deleteDiary: del('/tallora/diary/delete?id=<id>', { toast: '删除成功' }),
  getTimeline: get('/tallora/diary/list', { query: fields, loading: '加载中...' }),
  async getMoodStats(filter?: Fields): Promise<Envelope<MoodCount[]>> {
    const moods = (await diaries(filter)).map(({ mood }) => Number(mood) || 0)
    const data = [...new Set(moods)]
      .sort((a, b) => a - b)
      .map(mood => {
        const count = moods.filter(each => each === mood).length
        return { mood, count, percentage: Math.round((count / moods.length) * 1000) / 10 }
      })
    return { code: 0, msg: '', data }
  },
  async searchDiary(keyword?: string): Promise<Envelope<Fields[]>> {
    const word = textOf(keyword).trim()
    const data = (await diaries()).filter(({ title, content, tags }) =>
      [title, content, tags].some(text => textOf(text).includes(word)),
    )
    return { code: 0, msg: '', data }
  },
  getDiaryByDate: get('/tallora/diary/by-date?diaryDate=<diaryDate>', { loading: true }),
  /** Rejects with the server's refusal, or with what stopped the transfer. */
  async uploadImage(file: string) {
    const reply = await sendFile<string>('/infra/file/upload', file, { directory: 'diary' })
    if (reply.error === 1) throw reply
    return reply
  },
  exportDiary: ExportApi.exportDiaries,
  /** The diaries from one day to another, both included. */
  getDiaryCalendar: get('/tallora/diary/calendar', { query: ['startDate', 'endDate'], loading: '加载中...' }),
})

export default DiaryApi
