import { computed, reactive, ref, watch } from 'vue'
import type { AgendaView } from '#core/agenda'
import { courseToScheduleItem, isOn, moved, taskToScheduleItem, visibleItems } from '#core/agenda'
import { type Day, weekdayOf } from '#core/date'
import type { Task } from '#core/task'
import { today } from '@/marlo/helper/today'
import { once } from '@/marlo/offline/grouped'
import { useScheduleStore } from '@/marlo/store/schedule'
import { useTodoStore } from '@/marlo/store/todo'

/** Tasks and courses in one list, and how the user looks at it. Nothing of it outlives the page. */
export function useAgenda() {
  const view = reactive<AgendaView>({
    today: today.value,
    day: today.value,
    filter: 'all',
    search: '',
    hidesCompleted: false,
    sort: 'time',
    order: [],
  })
  // past midnight, who looked at today still does
  watch(today, (day, yesterday) => {
    view.today = day
    if (view.day === yesterday) view.day = day
  })
  /** Ticks on their way: they show at once. */
  const ticks = reactive(new Map<string, boolean>())

  /** Marked, no more: it changes no order. */
  const pins = reactive(new Set<string>())

  /** Records are replaced, never changed: what was made of one stays good, and its row isn't drawn again. */
  const toItem = computed(() => {
    const day = today.value
    return once((task: Task) => taskToScheduleItem(task, day))
  })
  const courses = computed(() => useScheduleStore().scheduleList.map(course => courseToScheduleItem(course, view.day)))
  const tasks = computed(() => useTodoStore().taskList.map(toItem.value))
  const items = computed(() => [...courses.value, ...tasks.value])
  const listed = computed(() => visibleItems(items.value, view))
  /** A tick changes its own row, and no more until the record has changed. */
  const visible = computed(() => {
    if (!ticks.size) return listed.value
    const shown = [...listed.value]
    for (const [key, completed] of ticks) {
      const place = shown.findIndex(item => item.key === key)
      if (shown[place]) shown[place] = { ...shown[place], completed }
    }
    return shown
  })
  /** Courses are given each week, also in those that aren't looked at. */
  const coursesOn = (day: Day) => courses.value.filter(({ date }) => weekdayOf(date) === weekdayOf(day)).length
  const openTasks = computed(() => tasks.value.filter(task => !task.completed))
  const busyDays = computed(() => {
    const days = new Set(openTasks.value.map(task => task.date))
    const long = openTasks.value.filter(task => task.endDate > task.date)
    return { has: (day: Day) => coursesOn(day) > 0 || days.has(day) || long.some(task => isOn(task, day)) }
  })
  const leftToday = computed(() => {
    const { isKnown, unseenToday } = useTodoStore()
    const unseen = isKnown ? 0 : unseenToday.tasks
    const lessons = useScheduleStore().isKnown ? coursesOn(today.value) : unseenToday.lessons
    if (unseen === undefined || lessons === undefined) return undefined
    return unseen + lessons + openTasks.value.filter(task => isOn(task, today.value)).length
  })

  const isSorting = ref(false)
  function sortFreely() {
    view.sort = 'free'
    view.order = visible.value.map(item => item.key)
    isSorting.value = true
  }
  function move(from: number, to: number) {
    const keys = visible.value.map(item => item.key)
    view.order = moved(keys, from, to)
  }
  watch(
    () => view.filter,
    () => {
      isSorting.value = false
      view.order = []
    },
  )

  async function refresh() {
    const [hasTasks] = await Promise.all([useTodoStore().openTaskList(), useScheduleStore().openScheduleList()])
    return hasTasks
  }

  return { view, ticks, pins, visible, busyDays, leftToday, isSorting, sortFreely, move, refresh }
}
