import { addDays } from '#core/date'
import { diaryTexts, diaryTime, normalizeDiary, wordsOf } from '#core/diary'
import { daysAt } from '#core/reminder'
import { sql } from '../database'
import { day, limited, list, number, record, text, whole, words } from '../fields'
import { records } from '../records'
import { reminds } from '../reminders'
import { routes } from '../routes'

const { title, content, tags } = diaryTexts
const recording = record({
  id: text(50),
  path: text(200),
  duration: number,
  transcription: text(5000),
  createTime: text(30),
})

/** A day may have several: two devices without a network may each write one. */
export const diaries = records(
  'diary',
  {
    diaryDate: day.named('日期'),
    title: limited(title),
    content: limited(content),
    mood: whole.or(3).named('心情'),
    weather: whole.named('天气'),
    tags: limited(tags, words),
    imageUrls: words(2000).named('图片').byHand,
    audioUrl: text(200).named('录音'),
    voiceMemos: list(recording, 50).named('录音').byHand,
  },
  {
    offline: true,
    title: diary => diary.title || wordsOf(normalizeDiary(diary)),
    derive(_owner, { diaryDate, createTime }) {
      const written = diaryDate ?? createTime.slice(0, 10)
      return { diaryDate: written, createTime: diaryTime(written, createTime) }
    },
  },
)

/** For those who wrote in the week before, on a day without an entry. */
reminds('DIARY', (user, span) =>
  daysAt('21:00', span)
    .filter(day => !diaries.first(user, { diaryDate: day }))
    .filter(day => diaries.first(user, sql`diaryDate >= ${addDays(day, -7)} AND diaryDate < ${day}`))
    .map(day => ({ at: `${day}T21:00:00`, title: '今天还没有写日记', content: '记录今天的心情和瞬间' })),
)

export default routes('/tallora/diary', diaries.crud)
