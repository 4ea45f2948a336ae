import { reactive, ref } from 'vue'
import type { DashboardWidget } from '#core/dashboard'
import { sourceOf, type WidgetRecords } from '#core/dashboard-figures'
import { fetchSetting, firstWeekday } from '@/marlo/service/profile-settings'
import { useAccountStore } from '@/marlo/store/account'
import { useDiaryStore } from '@/marlo/store/diary'
import { useGoalStore } from '@/marlo/store/goal'
import { useHabitStore } from '@/marlo/store/habit'
import { useMemoStore } from '@/marlo/store/memo'
import { useTodoStore } from '@/marlo/store/todo'

const lists: Record<keyof WidgetRecords, () => Promise<boolean>> = {
  tasks: () => useTodoStore().openTaskList(),
  habits: () => useHabitStore().openHabitList(),
  goals: () => useGoalStore().openGoalList(),
  diaries: () => useDiaryStore().openDiaryList(),
  memos: () => useMemoStore().openMemoList(),
  entries: () => useAccountStore().openAccountList(),
}

/** What charts are made of, as the device holds it. */
export function useRecords() {
  /** Each list by itself: a chart follows those alone that it reads. */
  const records: WidgetRecords = {
    get tasks() {
      return useTodoStore().taskList
    },
    get habits() {
      return useHabitStore().habitList
    },
    get goals() {
      return useGoalStore().goalList
    },
    get diaries() {
      return useDiaryStore().newestDiaries
    },
    get memos() {
      return useMemoStore().memoList
    },
    get entries() {
      return useAccountStore().accountList
    },
  }
  /** A column of a heat map begins where the user's weeks do. */
  const weekStart = ref(firstWeekday())

  const told = reactive(new Set<keyof WidgetRecords>())
  const readsOf = ({ widgetId }: DashboardWidget) => sourceOf(widgetId)?.reads ?? []
  /** A chart without its records would say that there is nothing. */
  const isKnown = (widget: DashboardWidget) => readsOf(widget).every(name => told.has(name) || records[name].length > 0)

  async function open(widgets: readonly DashboardWidget[]) {
    void fetchSetting().then(setting => {
      if (setting) weekStart.value = firstWeekday(setting)
    })
    const names = [...new Set(widgets.flatMap(readsOf))]
    const answers = await Promise.all(
      names.map(async name => {
        const isTold = await lists[name]()
        if (isTold) told.add(name)
        return isTold
      }),
    )
    return answers.every(Boolean)
  }
  return { records, weekStart, isKnown, open }
}
