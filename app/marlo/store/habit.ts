import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { buildHabitPayload, type Habit, habitNames, habitOn, habitStats, normalizeHabit } from '#core/habit'
import { fieldsOf, type Id, isOk, listOf, sameId } from '#core/value'
import { HabitApi } from '@/marlo/api/tallora/habit'
import { today } from '@/marlo/helper/today'
import { keepCopy } from '@/marlo/offline/copies'
import { dataFrom, rowsFrom } from './answers'
import { onlineRecords } from './records'
import { getStorageSync } from './storage'

const cacheKey = 'tallora-habit-cache'

type Order = 'sortOrder' | 'currentStreak' | 'totalCheckIns' | 'name'
const orders: Record<Order, (a: Habit, b: Habit) => number> = {
  sortOrder: (a, b) => a.sortOrder - b.sortOrder,
  currentStreak: (a, b) => b.currentStreak - a.currentStreak,
  totalCheckIns: (a, b) => b.totalCheckIns - a.totalCheckIns,
  name: (a, b) => a.name.localeCompare(b.name),
}

export const useHabitStore = defineStore('habit', () => {
  const habits = onlineRecords<Habit>({
    list: HabitApi.getHabitList,
    detail: HabitApi.getHabitDetail,
    create: HabitApi.createHabit,
    update: HabitApi.updateHabit,
    remove: HabitApi.deleteHabit,
    payload: buildHabitPayload,
    normalize: normalizeHabit,
    names: habitNames,
  })
  const filter = ref('all')
  const sortBy = ref<Order>('sortOrder')
  const habitList = computed(() =>
    habits.list.value.map(habit => habitOn(today.value, habit)).sort(orders[sortBy.value]),
  )
  const findHabit = (id: Id) => habitList.value.find(habit => sameId(habit.id, id))
  const currentHabit = computed(() => habits.current.value && habitOn(today.value, habits.current.value))

  /** What the device keeps stands in until the server has answered. */
  function loadFromCache() {
    const kept = listOf(getStorageSync(cacheKey))
    if (kept.length) habits.setRecords(kept)
    return kept.length > 0
  }
  let isKnown = loadFromCache()
  keepCopy(cacheKey, () => (isKnown ? habits.list.value : undefined))

  async function openHabitList() {
    const isTold = await habits.openList()
    isKnown ||= isTold
    return isKnown
  }

  const activeHabits = computed(() => habitList.value.filter(({ status }) => status === 'active'))
  const todayHabits = computed(() =>
    activeHabits.value.filter(({ startDate, checkedInToday }) => startDate <= today.value && !checkedInToday),
  )
  const totalCheckInsToday = computed(() => habitList.value.filter(({ checkedInToday }) => checkedInToday).length)
  const habitsByCategory = computed(() => {
    const of = (category: string) => habitList.value.filter(habit => habit.category === category)
    return { health: of('health'), study: of('study'), work: of('work'), life: of('life'), other: of('other') }
  })
  const filteredHabits = computed(() =>
    ['active', 'paused', 'archived'].includes(filter.value)
      ? habitList.value.filter(({ status }) => status === filter.value)
      : habitList.value,
  )

  async function checkIn(id: Id, day?: unknown, remark = '') {
    const reply = await HabitApi.checkIn(id, day, remark, undefined, { isUncovered: true })
    if (!isOk(reply)) return null
    habits.amend(id, fieldsOf(reply.data))
    return reply.data
  }
  async function toggleCheckIn(id: Id) {
    const habit = findHabit(id)
    return habit ? habit.checkedInToday || checkIn(id) : false
  }
  const getCheckInDates = async (id: Id) => (await rowsFrom(HabitApi.getCheckInDates(id, { isUncovered: true }))) ?? []

  function setFilter(value: string) {
    filter.value = value
  }
  function sortHabits(key: string) {
    sortBy.value = key in orders ? (key as Order) : 'sortOrder'
  }
  function resetState() {
    habits.setRecords()
    isKnown = false
    filter.value = 'all'
    sortBy.value = 'sortOrder'
  }

  return {
    habitList,
    currentHabit,
    loading: habits.loading,
    failed: habits.failed,
    findHabit,
    filter,
    sortBy,
    activeHabits,
    todayHabits,
    totalCheckInsToday,
    habitStats: computed(() => habitStats(habitList.value)),
    habitsByCategory,
    filteredHabits,
    setHabits: habits.setRecords,
    fetchHabitList: habits.fetchList,
    openHabitList,
    loadFromCache,
    fetchHabitDetail: habits.fetchDetail,
    createHabit: habits.create,
    updateHabit: habits.update,
    deleteHabit: habits.remove,
    checkIn,
    toggleCheckIn,
    getHabitStats: (id: Id) => dataFrom(HabitApi.getHabitStats(id)),
    getCheckInDates,
    setFilter,
    sortHabits,
    resetState,
  }
})

export default useHabitStore
