/*
 * Joins the bare habits with the check-ins of their own store and derives streaks, today's state,
 * the lists and the dashboard from both. A tick doesn't write to the habit: `checkIn` and
 * `cancelCheckIn` make or delete check-in records, and the computed list follows. That list stays
 * empty until check-ins are there or have failed to load, so `openHabitList` opens both stores.
 * The other lists and counts build on it, and all of them depend on `today`.
 */
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import type { SyncState } from '#core/change'
import { type Day, toDateString } from '#core/date'
import {
  type BareHabit,
  bareHabit,
  buildHabitPayload,
  goesOn,
  type Habit,
  type HabitCheckIn,
  habitNames,
  habitOn,
  habitReminder,
  habitStats,
  keptDays,
} from '#core/habit'
import { dashboardOf } from '#core/habit-dashboard'
import { type Id, sameId } from '#core/value'
import { HabitApi } from '@/marlo/api/tallora/habit'
import { today } from '@/marlo/helper/today'
import { offlineRecords } from '@/marlo/offline/records'
import { useHabitCheckInStore } from './habitCheckIn'
import { ofKind } from './kind-of-record'
import { reminding } from './reminding'

type Order = 'sortOrder' | 'currentStreak' | 'totalCheckIns' | 'name'
/**
 * Position and name rise, the two counts fall: for streaks of 3 and 8, `b - a` is 5, so the 8
 * comes first. The keys also tell `sortHabits` which orders there are.
 */
const orders: Record<Order, (a: Habit, b: Habit) => number> = {
  sortOrder: (a, b) => a.sortOrder - b.sortOrder,
  currentStreak: (a, b) => b.currentStreak - a.currentStreak,
  totalCheckIns: (a, b) => b.totalCheckIns - a.totalCheckIns,
  name: (a, b) => a.name.localeCompare(b.name),
}

export const useHabitStore = defineStore('habit', () => {
  const habits = offlineRecords<BareHabit>({
    dataType: 'habit',
    calls: {
      list: HabitApi.getHabitList,
      detail: HabitApi.getHabitDetail,
      create: HabitApi.createHabit,
      update: HabitApi.updateHabit,
      delete: HabitApi.deleteHabit,
    },
    payload: buildHabitPayload,
    normalize: bareHabit,
    names: habitNames,
  })
  const filter = ref('all')
  const sortBy = ref<Order>('sortOrder')

  /** By its check-ins, which stay the same list until one of them changes. */
  const shownBy = new WeakMap<object, { habit: BareHabit; day: Day; shown: Habit & SyncState }>()
  function withCheckIns(habit: BareHabit & SyncState) {
    const checkIns = useHabitCheckInStore().checkInsOf(habit.id)
    const known = shownBy.get(checkIns)
    // The same object is handed out again only if all three match: the list as the key, the habit
    // by identity, and the day, since a new day changes what is shown without any record changing.
    if (known?.habit === habit && known.day === today.value) return known.shown
    const shown = countCheckIns(habit, checkIns)
    shownBy.set(checkIns, { habit, day: today.value, shown })
    return shown
  }
  /** With what follows from its check-ins; a tick that waits for the server marks its habit. */
  function countCheckIns(habit: BareHabit & SyncState, checkIns: readonly (HabitCheckIn & SyncState)[]) {
    // The habit stands before its check-ins, so its own sync state goes first, and after it the
    // first check-in that has one. If none has, no sync fields are added.
    const { syncState, syncError = '' } = [habit, ...checkIns].find(each => each.syncState) ?? {}
    const shown = habitOn(today.value, habit, keptDays(habit.id, checkIns))
    // The mark goes on last, as a spread copy would lose it.
    return ofKind('habit', { ...shown, ...(syncState && { syncState, syncError }) })
  }
  /** A habit without its check-ins would look neglected: none shows before these are there, or can't be had. */
  function hasCheckIns() {
    // Read from the store on each run: the store unwraps its refs, so values taken out once during
    // setup would never change again.
    const { isKnown, failed, checkInList } = useHabitCheckInStore()
    return isKnown || failed || checkInList.length > 0
  }
  // `map` makes a new array, so sorting in place leaves the order of `habits.list` alone.
  const habitList = computed(() =>
    hasCheckIns() ? habits.list.value.map(withCheckIns).sort(orders[sortBy.value]) : [],
  )
  /** By any of its ids. */
  function findHabit(id: Id) {
    // Two steps: the records know a habit by any of its ids, and the id it has now leads to its
    // form with check-ins. The result is `undefined` also while the list is held back.
    const known = habits.find(id)
    return known && habitList.value.find(habit => sameId(habit.id, known.id))
  }

  /** A device that has none yet waits for them. */
  async function openCheckIns() {
    const { openCheckInList, checkInList } = useHabitCheckInStore()
    // Started in either case. With check-ins at hand the answer is `true` at once, even if this
    // call fails later; without them its outcome decides.
    const isTold = openCheckInList()
    return checkInList.length > 0 || isTold
  }
  const openHabitList = async () => (await Promise.all([openCheckIns(), habits.openList()])).every(Boolean)
  async function fetchHabitDetail(id: Id) {
    // Both must be there before `findHabit` can give a complete habit. What `fetchDetail` answers
    // isn't used: a habit that doesn't show in the list gives `null`.
    await Promise.all([openCheckIns(), habits.fetchDetail(id)])
    return findHabit(id) ?? null
  }

  const activeHabits = computed(() => habitList.value.filter(habit => goesOn(habit, today.value)))
  const todayHabits = computed(() => activeHabits.value.filter(({ checkedInToday }) => !checkedInToday))
  // Counts habits, not ticks, and from the whole list rather than from the active ones.
  const totalCheckInsToday = computed(() => habitList.value.filter(({ checkedInToday }) => checkedInToday).length)
  const habitsByCategory = computed(() => {
    const of = (category: string) => habitList.value.filter(habit => habit.category === category)
    return { health: of('health'), study: of('study'), work: of('work'), life: of('life'), other: of('other') }
  })
  // The parameter hides the store's own `filter`, so a page can look at one group without changing
  // the choice. An unknown name gives the whole list, like 'all'.
  const habitsUnder = (filter: string) => {
    if (filter === 'active') return activeHabits.value
    return ['paused', 'archived'].includes(filter)
      ? habitList.value.filter(({ status }) => status === filter)
      : habitList.value
  }

  // The habit's present id is used where it is known, so that a tick made by an earlier id lands
  // in the same group; otherwise the id goes on as given. A day that yields no date string becomes
  // today.
  const checkIn = (id: Id, day?: unknown, remark = '') =>
    useHabitCheckInStore().createCheckIn({
      habitId: findHabit(id)?.id ?? id,
      day: toDateString(day) || today.value,
      remark,
    })
  /** Today's was made by mistake. */
  async function cancelCheckIn(id: Id) {
    const { checkInsOf, deleteCheckIn } = useHabitCheckInStore()
    // There may be several for today, and all are deleted. With none, `every` on the empty list
    // gives `true`, so taking back nothing counts as done.
    const ofToday = checkInsOf(findHabit(id)?.id ?? id).filter(({ day }) => day === today.value)
    return (await Promise.all(ofToday.map(each => deleteCheckIn(each.id)))).every(Boolean)
  }
  // Both ways answer whether it worked; `checkIn` tells a failure by `null`.
  const toggleCheckIn = async (id: Id) =>
    findHabit(id)?.checkedInToday ? cancelCheckIn(id) : (await checkIn(id)) !== null

  function setFilter(value: string) {
    filter.value = value
  }
  function sortHabits(key: string) {
    sortBy.value = key in orders ? (key as Order) : 'sortOrder'
  }
  // The check-ins stay untouched; their store has a reset of its own.
  function resetState() {
    habits.reset()
    filter.value = 'all'
    sortBy.value = 'sortOrder'
  }

  return {
    habitList,
    currentHabit: computed(() => habits.current.value && withCheckIns(habits.current.value)),
    loading: habits.loading,
    failed: habits.failed,
    findHabit,
    filter,
    sortBy,
    activeHabits,
    todayHabits,
    totalCheckInsToday,
    habitStats: computed(() => habitStats(habitList.value, today.value)),
    /** What all of them together say. */
    dashboard: computed(() => {
      // A check-in without a mood adds nothing: three check-ins, one of them without, give two
      // moods.
      const moods = useHabitCheckInStore().checkInList.flatMap(({ mood }) => mood || [])
      return dashboardOf(habitList.value, moods, today.value)
    }),
    habitsByCategory,
    filteredHabits: computed(() => habitsUnder(filter.value)),
    habitsUnder,
    setHabits: habits.setRecords,
    // A failed opening gives an empty array, even if older habits still stand in `habitList`.
    fetchHabitList: async () => ((await openHabitList()) ? habitList.value : []),
    openHabitList,
    fetchHabitDetail,
    createHabit: reminding(habits.create, habit => habitReminder(habit).reminderEnabled),
    updateHabit: reminding(
      habits.update,
      (habit, change) => !!change.triggerConfig && habitReminder(habit).reminderEnabled,
    ),
    deleteHabit: habits.remove,
    checkIn,
    cancelCheckIn,
    toggleCheckIn,
    getHabitStats: fetchHabitDetail,
    getCheckInDates: async (id: Id) => (await fetchHabitDetail(id))?.checkInDates ?? [],
    setFilter,
    sortHabits,
    resetState,
  }
})

export default useHabitStore
