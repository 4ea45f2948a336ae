import { type DateTime, type Day, toDateString, toDateTimeString } from './date'
import { limitTexts, usualTexts } from './limits'
import {
  cleaned,
  type Draft,
  fieldsOf,
  type Id,
  idField,
  idOf,
  joinList,
  listOf,
  lookUp,
  parseList,
  textOf,
  toInteger,
  toNumber,
} from './value'

/** A recording that stays on the device; the server gets the first one's path. */
export interface VoiceMemo {
  id: string
  path: string
  /** Milliseconds. */
  duration: number
  transcription: string
  /** ISO 8601, in UTC. */
  createTime: string
  isPlaying: boolean
}

export interface Diary {
  id: Id
  diaryDate: Day
  date: Day
  createTime: DateTime
  title: string
  content: string
  mood: number
  /** A name, '晴天', or ''. */
  weather: string
  weatherCode: number
  tags: string[]
  images: string[]
  imageUrls: string
  audioUrl: string
  voiceMemos: VoiceMemo[]
}

export const weatherNames = { 1: '晴天', 2: '多云', 3: '阴天', 4: '雨天', 5: '雪天', 6: '雾天' } as const

/** '晴' counts as '晴天'; a number stays itself, any other word is 0. */
export function weatherCodeOf(weather: unknown): number {
  const word = textOf(weather)
  const named = Object.entries(weatherNames).find(([, name]) => name === word || name === `${word}天`)
  return toNumber(named?.[0] ?? weather)
}

function weatherName(weather: unknown) {
  const text = textOf(weather)
  return /^\d+$/.test(text) ? (lookUp(weatherNames, String(Number(text))) ?? '') : text
}

/** An entry without a title is called by its first 18 characters; cut after 36 units first, for the sake of long ones. */
const titleFrom = (content: string) => [...content.slice(0, 36)].slice(0, 18).join('')

function normalizeVoiceMemo(value: unknown): VoiceMemo {
  const memo = fieldsOf(value)
  return {
    id: textOf(memo.id),
    path: textOf(memo.path || memo.audioUrl),
    duration: toNumber(memo.duration),
    transcription: textOf(memo.transcription),
    createTime: textOf(memo.createTime),
    isPlaying: false,
  }
}

export const diaryTexts = limitTexts('diary', {
  title: usualTexts.title,
  content: { name: '内容', longest: 20_000 },
  tags: usualTexts.tags,
})

export function normalizeDiary(value?: unknown): Diary {
  const record = fieldsOf(value)
  const date = toDateString(record.diaryDate || record.date || record.createTime)
  const content = textOf(record.content)
  const images = parseList(record.imageUrls || record.images)
  return cleaned(record, {
    id: idOf(record.id),
    diaryDate: date,
    date,
    createTime: toDateTimeString(record.createTime) || toDateTimeString(date),
    title: textOf(record.title) || titleFrom(content),
    content,
    mood: toNumber(record.mood, 3),
    weather: weatherName(record.weather),
    weatherCode: weatherCodeOf(record.weather),
    tags: parseList(record.tags),
    images,
    imageUrls: joinList(images),
    audioUrl: textOf(record.audioUrl),
    voiceMemos: listOf(record.voiceMemos).map(normalizeVoiceMemo),
  })
}

export function buildDiaryPayload(diary: Draft<Diary>) {
  const content = textOf(diary.content).trim()
  const [recording] = listOf(diary.voiceMemos).map(normalizeVoiceMemo)
  return {
    ...idField(diary),
    diaryDate: toDateString(diary.diaryDate || diary.date || diary.createTime),
    title: textOf(diary.title) || titleFrom(content) || (diary.content ? '日记' : ''),
    content,
    mood: toInteger(diary.mood) || 3,
    weather: weatherCodeOf(diary.weather),
    tags: joinList(diary.tags),
    imageUrls: joinList(diary.images),
    audioUrl: textOf(diary.audioUrl) || (recording?.path ?? ''),
  }
}
