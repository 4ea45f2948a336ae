// No page shows this yet: what was done in a space, as this device saw it.
import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { type Envelope, type Fields, type Id, isOk, sameId } from '#core/value'
import { WorkspaceActivityApi } from '@/marlo/api/tallora/workspaceActivity'

/**
 * Both types are read off the API's own functions, so they follow when its signatures change.
 */
type Filter = Parameters<typeof WorkspaceActivityApi.getActivityList>[0]
type Stats = Awaited<ReturnType<typeof WorkspaceActivityApi.getActivityStats>>['data']
interface Activities {
  /** One page of them. */
  list: readonly Fields[]
  recentList: readonly Fields[]
  /**
   * The total that came with the list. It may be larger than the length of `list`.
   */
  totalCount: number
  stats: Stats | null
}
/**
 * Shared as the starting value and for each reset. That works because no code here writes into it:
 * `show` builds a new object every time.
 */
const nothing: Activities = { list: [], recentList: [], totalCount: 0, stats: null }
/** The log is read anew at most once in so many milliseconds. */
const rest = 5000

export const useWorkspaceActivityStore = defineStore('workspaceActivity', () => {
  // Shallow, so only a new object in `.value` wakes the computed values below. Changing a field or
  // a list in place would go unnoticed.
  const activityData = shallowRef(nothing)
  const currentWorkspaceId = ref<Id | null>(null)
  const lastUpdateTime = ref(0)
  // Spreads over the value that stands when the reply arrives. Thus the three requests of
  // refreshActivities can end in any order without undoing one another.
  const show = (changes: Partial<Activities>) => {
    activityData.value = { ...activityData.value, ...changes }
  }

  // Shows what it gets and isn't held back by the rest time: that applies to refreshActivities
  // alone.
  async function getActivityList(filter: Filter = {}) {
    const { data } = await WorkspaceActivityApi.getActivityList(filter)
    show({ list: data.list, totalCount: data.total })
    return data
  }
  async function getRecentActivity(filter: Filter = {}) {
    const { data } = await WorkspaceActivityApi.getRecentActivity(filter)
    show({ recentList: data })
    return data
  }
  async function getActivityStats(filter: Filter = {}) {
    const { data } = await WorkspaceActivityApi.getActivityStats(filter)
    show({ stats: data })
    return data
  }
  async function refreshActivities() {
    // With the last reading at 10,000 ms, a call at 14,999 returns without reading, and one at
    // 15,000 goes through.
    if (lastUpdateTime.value + rest > Date.now()) return
    // Set before the requests start, so that a second call made while they run is turned away as
    // well.
    lastUpdateTime.value = Date.now()
    const filter = { workspaceId: currentWorkspaceId.value }
    await Promise.all([getActivityList(filter), getRecentActivity(filter), getActivityStats(filter)])
  }
  // Expects a request already under way. The lists are read again only after a success, and only
  // if the rest time has passed, so an entry made right after another may not show up at once.
  async function refreshAfter(reply: Promise<Envelope>) {
    const isDone = isOk(await reply)
    if (isDone) await refreshActivities()
    return isDone
  }

  // The three steps belong together: the old space's entries go, and the time goes back to 0 so
  // that the next refresh isn't turned away. It reads nothing itself.
  function setCurrentWorkspace(id: Id | null) {
    currentWorkspaceId.value = id
    activityData.value = nothing
    lastUpdateTime.value = 0
  }
  // Takes the entry out of both lists here instead of reading them anew, so it shows at once even
  // within the rest time.
  async function deleteActivity(id: Id) {
    const isDone = isOk(await WorkspaceActivityApi.deleteActivity(id))
    const without = (list: readonly Fields[]) => list.filter(entry => !sameId(entry.id, id))
    // Read after the wait, so that entries which arrived in the meantime are not lost.
    const { list, recentList, totalCount } = activityData.value
    // The total goes down by one even if the entry stood on another page of the list, and it stops
    // at 0.
    if (isDone) show({ list: without(list), recentList: without(recentList), totalCount: Math.max(0, totalCount - 1) })
    return isDone
  }
  async function clearWorkspaceActivities(id: Id) {
    const isDone = isOk(await WorkspaceActivityApi.clearWorkspaceActivities(id))
    // Clearing another space leaves the shown entries alone: with space 1 on show, clearing space
    // 2 changes nothing here.
    if (isDone && sameId(id, currentWorkspaceId.value)) activityData.value = nothing
    return isDone
  }

  // Handed on as they are. Unlike createActivity they don't start a refresh, so a caller who wants
  // to see the new entry must ask for one.
  const {
    recordTaskActivity,
    recordGoalActivity,
    recordScheduleActivity,
    recordMemberActivity,
    recordCommentActivity,
  } = WorkspaceActivityApi
  return {
    activityData,
    currentWorkspaceId,
    activities: computed(() => activityData.value.list),
    recentActivities: computed(() => activityData.value.recentList),
    totalCount: computed(() => activityData.value.totalCount),
    stats: computed(() => activityData.value.stats),
    getActivityList,
    getRecentActivity,
    getActivityStats,
    // Looks through the loaded page alone, not through recentList, and gives `undefined` for an
    // entry that isn't on it.
    getActivityById: (id: Id) => activityData.value.list.find(entry => sameId(entry.id, id)),
    refreshActivities,
    createActivity: (activity: Fields) => refreshAfter(WorkspaceActivityApi.createActivity(activity)),
    createActivities: (activities: readonly Fields[]) =>
      refreshAfter(WorkspaceActivityApi.createActivities(activities)),
    deleteActivity,
    clearWorkspaceActivities,
    setCurrentWorkspace,
    // Leaving the space does the whole reset, the time of the last reading included.
    resetActivityData: () => setCurrentWorkspace(null),
    recordTaskActivity,
    recordGoalActivity,
    recordScheduleActivity,
    recordMemberActivity,
    recordCommentActivity,
  }
})

export default useWorkspaceActivityStore
