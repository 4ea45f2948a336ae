/*
 * Gives a diary entry one spreadsheet row, with its tags joined by 、 into a single cell.
 */
import { type Diary, moodOf, ownTitle } from '../diary'
import type { Exported } from '../export'

export default {
  row: diary => ({
    日期: diary.diaryDate,
    标题: ownTitle(diary),
    内容: diary.content,
    心情: moodOf(diary.mood).word,
    天气: diary.weather,
    标签: diary.tags.join('、'),
  }),
} satisfies Exported<Diary>
