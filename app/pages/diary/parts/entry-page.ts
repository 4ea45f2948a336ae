import { computed } from 'vue'
import type { Day } from '#core/date'
import { type Diary, normalizeDiary } from '#core/diary'
import { changedFields } from '#core/value'
import { today } from '@/marlo/helper/today'
import { useEditPage } from '@/marlo/page/edit'
import { useDiaryStore } from '@/marlo/store/diary'
import { toast } from '@/phone/feedback'
import { usePage } from '@/phone/hooks'

interface Texts {
  next?: string
  saved?: string
  failed?: string
  pause?: number
}

const taken = '该日期已有日记'

/**
 * A page that writes one entry: the one that its address names, or that of a day, which is opened when there is one. A day
 * keeps one entry; where two devices have written two, both can still be changed.
 */
export function useEntryPage({ mood, weather, ...texts }: Texts & { mood?: number; weather?: string }) {
  const { date = today.value } = usePage().query
  const blank = normalizeDiary({ diaryDate: date, mood, weather })
  const store = () => useDiaryStore()

  function entryInTheWay(day: Day): Diary | undefined {
    const own = store().findDiary(page.id)
    return own?.diaryDate === day ? undefined : store().findDay(day, own?.id)
  }
  const page = useEditPage<Diary>({
    ...texts,
    blank,
    existing: async () => (await store().lookUpDay(date))?.id,
    async load(id) {
      const [diary] = await Promise.all([store().fetchDiaryDetail(id), store().openDiaryList()])
      return diary
    },
    problem(diary) {
      if (!diary.content.trim()) return '请输入日记内容'
      return entryInTheWay(diary.diaryDate) && taken
    },
    create: diary => store().createDiary(diary),
    update: changes => store().updateDiary(changes),
  })

  /** Another day; one that has an entry opens it, unless something else is being written. */
  const day = computed({
    get: () => page.form.diaryDate,
    set(day) {
      const entry = entryInTheWay(day)
      const written = changedFields(blank, { ...page.form, diaryDate: blank.diaryDate })
      if (!entry) page.form.diaryDate = day
      else if (page.id || Object.keys(written).length) toast(taken)
      else {
        page.id = String(entry.id)
        void page.reload()
      }
    },
  })
  return { page, day }
}
