import { addDays } from '#core/date'
import { diaryFields, diaryTime, normalizeDiary, wordsOf } from '#core/diary'
import { daysAt } from '#core/reminder'
import { sql } from '../database'
import { records } from '../records'
import { reminds } from '../reminders'
import { routes } from '../routes'

/** A day may have several: two devices without a network may each write one. */
export const diaries = records('diary', diaryFields, {
  offline: true,
  title: diary => diary.title || wordsOf(normalizeDiary(diary)),
  derive(_owner, { diaryDate, createTime }) {
    const day = diaryDate ?? createTime.slice(0, 10)
    return { diaryDate: day, createTime: diaryTime(day, createTime) }
  },
})

/** For those who wrote in the week before, on a day without an entry. */
reminds('DIARY', (user, span) =>
  daysAt('21:00', span)
    .filter(day => !diaries.first(user, { diaryDate: day }))
    .filter(day => diaries.first(user, sql`diaryDate >= ${addDays(day, -7)} AND diaryDate < ${day}`))
    .map(day => ({ at: `${day}T21:00:00`, title: '今天还没有写日记', content: '记录今天的心情和瞬间' })),
)

export default routes('/tallora/diary', diaries.crud)
