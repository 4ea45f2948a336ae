import { addDays, type DateTime, type Day, toDateString, toDateTimeString } from './date'
import { day, list, number, record, text, whole, words } from './fields'
import { limited, limitTexts, takes, usualTexts } from './limits'
import {
  cleaned,
  compareTexts,
  type Draft,
  fieldsOf,
  groupBy,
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

export interface VoiceMemo {
  id: string
  /** Where it is heard from. */
  path: string
  /** Milliseconds. */
  duration: number
  transcription: string
  /** ISO 8601, in UTC. */
  createTime: string
}

export interface Diary {
  id: Id
  diaryDate: Day
  date: Day
  /** The entry's day with the clock time of its first save: diaries are sorted by it. */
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

/** By the code that is stored. Each page offers some of them, and shows any. */
const moods = {
  1: { face: '😢', word: '难过', color: '#3B82F6' },
  2: { face: '😌', word: '平静', color: '#06B6D4' },
  3: { face: '😊', word: '开心', color: '#10B981' },
  4: { face: '😄', word: '兴奋', color: '#F59E0B' },
  5: { face: '😍', word: '感动', color: '#EC4899' },
  6: { face: '🤩', word: '惊喜', color: '#D946EF' },
  7: { face: '😠', word: '生气', color: '#F97316' },
  8: { face: '😰', word: '焦虑', color: '#8B5CF6' },
  9: { face: '😐', word: '平淡', color: '#64748B' },
  10: { face: '😔', word: '低落', color: '#6366F1' },
} as const
export const moodOf = (mood: number) => lookUp(moods, mood) ?? moods[3]
export const diaryMoodBadges = [1, 2, 3, 4, 5]
export const diaryCalendarMoods = [1, 2, 3, 7, 8, 6]
export const monthDiaryMoods = [4, 3, 9, 10]

export const weatherNames = {
  1: '晴天',
  2: '多云',
  3: '阴天',
  4: '雨天',
  5: '雪天',
  6: '雾天',
  7: '雷雨',
} as const
/** What the pages offer. */
export const diaryWeatherChoices = ['晴天', '多云', '阴天', '雨天', '雪天', '雾天'] as const
const weatherIcons = { 晴天: '☀️', 多云: '☁️', 阴天: '🌥️', 雨天: '🌧️', 雪天: '❄️', 雾天: '🌫️', 雷雨: '⛈️' }
export const weatherIcon = (weather: string) => lookUp(weatherIcons, weather) ?? ''
const choicesOf = (captions: { [Name in keyof typeof weatherIcons]?: string }) =>
  Object.entries(captions).map(([value, text]) => ({ value, text, icon: weatherIcon(value) }))
export const diaryCalendarWeathers = choicesOf({ 晴天: '晴', 多云: '多云', 雨天: '雨', 雾天: '雾' })
export const monthDiaryWeathers = choicesOf({ 晴天: '晴天', 多云: '多云', 雨天: '下雨', 雷雨: '雷雨', 雪天: '下雪' })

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
/** The title that someone gave it; '' where it is only called by its beginning. */
export const ownTitle = ({ title, content }: Pick<Diary, 'title' | 'content'>) =>
  title === titleFrom(content) ? '' : title

/** What lists show of an entry; '' of one that says nothing, not even in a recording. */
export const wordsOf = ({ content, voiceMemos }: Pick<Diary, 'content' | 'voiceMemos'>) =>
  content.trim() || (voiceMemos.length ? '🎙️ 语音日记' : '')

/** What an entry becomes when another one of its day is added to it; mood and weather stay its own. */
export function withAdded(diary: Diary, added: Diary) {
  const [title, other] = [ownTitle(diary), ownTitle(added)]
  return {
    id: diary.id,
    title: title || other,
    content: [diary.content, title && other, added.content].filter(Boolean).join('\n\n'),
    tags: [...new Set([...diary.tags, ...added.tags])],
    images: [...diary.images, ...added.images],
    voiceMemos: [...diary.voiceMemos, ...added.voiceMemos],
  }
}

/** By this one rule app and server give an entry its `createTime`. */
export const diaryTime = (day: Day, firstSaved: DateTime): DateTime =>
  day && `${day}T${firstSaved.slice(11) || '00:00:00'}`

function normalizeVoiceMemo(value: unknown): VoiceMemo {
  const memo = fieldsOf(value)
  return {
    id: textOf(memo.id),
    path: textOf(memo.path || memo.audioUrl),
    duration: toNumber(memo.duration),
    transcription: textOf(memo.transcription),
    createTime: textOf(memo.createTime),
  }
}

export const diaryTexts = limitTexts('diary', {
  title: usualTexts.title,
  content: { name: '内容', longest: 20_000 },
  tags: usualTexts.tags,
})

const recording = record({
  id: text(50),
  path: text(200),
  duration: number,
  transcription: text(5000),
  createTime: text(30),
})

export const diaryFields = takes('diary', {
  diaryDate: day.named('日期'),
  title: limited(diaryTexts.title),
  content: limited(diaryTexts.content),
  mood: whole.or(3).named('心情'),
  weather: whole.named('天气'),
  tags: limited(diaryTexts.tags, words),
  imageUrls: words(2000).named('图片'),
  audioUrl: text(200).named('录音').chosen,
  voiceMemos: list(recording, 50).named('录音'),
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
    createTime: diaryTime(date, toDateTimeString(record.createTime)),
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
  const voiceMemos = listOf(diary.voiceMemos).map(normalizeVoiceMemo)
  return {
    ...idField(diary),
    diaryDate: toDateString(diary.diaryDate || diary.date || diary.createTime),
    title: textOf(diary.title) || titleFrom(content) || (diary.content ? '日记' : ''),
    content,
    mood: toInteger(diary.mood) || 3,
    weather: weatherCodeOf(diary.weather),
    tags: joinList(diary.tags),
    imageUrls: joinList(diary.images),
    audioUrl: textOf(diary.audioUrl) || (voiceMemos[0]?.path ?? ''),
    voiceMemos,
  }
}

export const newestFirst = <D extends Diary>(diaries: readonly D[]) =>
  [...diaries].sort((a, b) => compareTexts(b.createTime, a.createTime))

/** A day has one entry on all screens; two devices without a network may each have written one. */
export const diaryOfDay = <D extends Diary>(diaries: readonly D[], day: Day, except: Id = '') =>
  diaries.find(({ id, diaryDate }) => diaryDate === day && String(id) !== String(except))

/** As its writer counts: an emoji is one character. */
export const lengthOf = (content: string) => [...content.trim()].length

/** How many days in a row, up to today, have an entry. */
export function diaryStreak(diaries: readonly Diary[], today: Day) {
  const days = new Set(diaries.map(({ diaryDate }) => diaryDate))
  let count = 0
  while (days.has(addDays(today, -count))) count++
  return count
}

/** The most frequent one; of equally frequent ones the lower code. */
export function dominantMood(diaries: readonly Diary[]) {
  const moods = groupBy(diaries, ({ mood }) => mood)
  const [most] = moods.sort(([a, times], [b, others]) => others.length - times.length || a - b)
  return most?.[0] ?? 3
}

/** Milliseconds after a character of a text that appears as if it were being said. */
export const revealPause = (character: string) => (',。？！、；：.?!;:'.includes(character) ? 90 : 30)

/** "1:05" */
export const formatTime = (seconds: number) => {
  const whole = Math.floor(seconds) || 0
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`
}
