/*
 * Describes diaries with two lists, where a text becomes a tag as it is or the path of a picture.
 */
import type { LivedKind } from '../chance'

export default {
  uses: 'diary diaryList createDiary updateDiary deleteDiary',
  texts: ['content'],
  sees: ['diaryDate'],
  lists: { tags: text => text, images: text => `/infra/${text}.png` },
  made: ({ day }) => ({ diaryDate: day() }),
} satisfies LivedKind
