import { computed } from 'vue'
import type { Day } from '#core/date'
import { type Diary, normalizeDiary, wordsOf } from '#core/diary'
import { changedFields } from '#core/value'
import { today } from '@/marlo/helper/today'
import { useEditPage } from '@/marlo/page/edit'
import { isNewLeft } from '@/marlo/page/unsaved'
import { useDiaryStore } from '@/marlo/store/diary'
import { dialog, toast } from '@/phone/feedback'
import { usePage } from '@/phone/hooks'

interface Texts {
  next?: string
  saved?: string
  failed?: string
  pause?: number
}

const taken = '该日期已有日记'
/** A day keeps one entry: what was written for one that has an entry meanwhile isn't lost for that. */
export const mayAdd = () =>
  dialog({ title: taken, content: '要把写好的内容加到那篇日记里吗？', confirmText: '加进去', cancelText: '继续编辑' })

/**
 * A page that writes one entry: the one that its address names, or that of a day, which is opened when there is one. A day
 * keeps one entry; where two devices have written two, both can still be changed.
 */
export function useEntryPage({ mood, weather, ...texts }: Texts & { mood?: number; weather?: string }) {
  const { route, query } = usePage()
  const { date = today.value } = query
  const blank = normalizeDiary({ diaryDate: date, mood, weather })
  const store = () => useDiaryStore()
  void store().openDiaryList() // which days have an entry

  function entryInTheWay(day: Day): Diary | undefined {
    const own = store().findDiary(page.id)
    return own?.diaryDate === day ? undefined : store().findDay(day, own?.id)
  }
  const page = useEditPage<Diary>({
    ...texts,
    blank,
    // what was begun before comes first
    existing: async () => ((await isNewLeft(route)) ? undefined : (await store().lookUpDay(date))?.id),
    load: id => store().fetchDiaryDetail(id),
    async problem(diary) {
      if (!wordsOf(diary)) return '请输入日记内容'
      if (!entryInTheWay(diary.diaryDate)) return undefined
      if (page.id) return taken
      return (await mayAdd()) ? undefined : ''
    },
    create: diary => store().writeDay(diary),
    update: changes => store().updateDiary(changes),
  })

  /** Another day; one that has an entry opens it, unless something else is being written. */
  const day = computed({
    get: () => page.form.diaryDate,
    set(day) {
      const entry = entryInTheWay(day)
      const entered = changedFields(blank, { ...page.form, diaryDate: blank.diaryDate })
      if (!entry) page.form.diaryDate = day
      else if (page.id || Object.keys(entered).length) toast(taken)
      else {
        page.id = String(entry.id)
        void page.reload()
      }
    },
  })
  return { page, day }
}
