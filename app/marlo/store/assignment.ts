/*
 * Keeps the user's assignments and sorts them into views: by course, by state and by how near they
 * are. The records live in `offlineRecords`; the views are computed from its list and the current
 * time, so they follow a change of either. Writes go through the same records, and a change of
 * status alone takes a call of its own.
 */
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import {
  type Assignment,
  type AssignmentFilter,
  assignmentStats,
  assignmentStatus,
  assignmentsByCourse,
  assignmentsUnder,
  buildAssignmentPayload,
  isAssignmentDone,
  normalizeAssignment,
} from '#core/assignment'
import { toDateTimeString } from '#core/date'
import type { Fields, Id } from '#core/value'
import { AssignmentApi } from '@/marlo/api/tallora/assignment'
import { now } from '@/marlo/helper/today'
import { offlineRecords } from '@/marlo/offline/records'

/**
 * True when no key but `id` and `status` is there: { id: 3, status: 1 } is a tick, while a `title`
 * beside them makes it a full update.
 */
const isTick = (data: Fields) => Object.keys(data).every(name => ['id', 'status'].includes(name))

export const useAssignmentStore = defineStore('assignment', () => {
  const assignments = offlineRecords<Assignment>({
    dataType: 'assignment',
    calls: {
      list: AssignmentApi.getAssignmentList,
      detail: AssignmentApi.getAssignmentDetail,
      create: AssignmentApi.createAssignment,
      // The records layer knows one `update`; which of the two calls it becomes is decided by the
      // fields alone.
      update: (data, options) =>
        isTick(data)
          ? AssignmentApi.updateAssignmentStatus(data.id, data.status, options)
          : AssignmentApi.updateAssignment(data, options),
      delete: AssignmentApi.deleteAssignment,
    },
    payload: buildAssignmentPayload,
    normalize: normalizeAssignment,
  })
  const assignmentList = assignments.list

  const filter = ref<AssignmentFilter>('all')
  // The views compare against this string, so they move on when `now` does, without a new load.
  const time = computed(() => toDateTimeString(now.value))
  // Makes a new computed at each call, so it is called once for each view while the store is set
  // up.
  const under = (name: AssignmentFilter) => computed(() => assignmentsUnder(name, assignmentList.value, time.value))
  const upcomingAssignments = under('upcoming')
  const overdueAssignments = under('overdue')
  const byCourse = computed(() => assignmentsByCourse(assignmentList.value))
  const stats = computed(() => assignmentStats(assignmentList.value, time.value))

  // `update` answers null when it fails; callers here get a plain true or false.
  const updateAssignmentStatus = async (id: Id, status: number) => (await assignments.update({ id, status })) !== null
  // Something done is opened again, anything else becomes done. An id that isn't in the list
  // answers false and sends nothing.
  async function toggleAssignmentComplete(id: Id) {
    const assignment = assignments.find(id)
    const status = assignment && isAssignmentDone(assignment) ? assignmentStatus.open : assignmentStatus.done
    return assignment ? updateAssignmentStatus(id, status) : false
  }

  // The groups are keyed by text, so 7 and '7' find the same course; one without assignments gives
  // an empty list.
  const getByCourseId = (course: Id) => byCourse.value[String(course)] ?? []

  // The filter stands outside the records, so their reset doesn't reach it.
  function resetState() {
    assignments.reset()
    filter.value = 'all'
  }

  return {
    assignmentList,
    currentAssignment: assignments.current,
    loading: assignments.loading,
    failed: assignments.failed,
    isKnown: assignments.isKnown,
    filter,
    assignmentsByCourse: byCourse,
    upcomingAssignments,
    overdueAssignments,
    pendingAssignments: under('pending'),
    completedAssignments: under('completed'),
    filteredAssignments: computed(() => assignmentsUnder(filter.value, assignmentList.value, time.value)),
    assignmentStats: stats,
    setAssignments: assignments.setRecords,
    fetchAssignmentList: assignments.fetchList,
    openAssignmentList: assignments.openList,
    fetchAssignmentDetail: assignments.fetchDetail,
    createAssignment: assignments.create,
    updateAssignment: assignments.update,
    deleteAssignment: assignments.remove,
    updateAssignmentStatus,
    toggleAssignmentComplete,
    // The view is read only after the load has ended, so it is worked out from the list as that
    // left it.
    fetchUpcomingAssignments: () => assignments.fetchList().then(() => upcomingAssignments.value),
    fetchOverdueAssignments: () => assignments.fetchList().then(() => overdueAssignments.value),
    setFilter: (name: AssignmentFilter) => void (filter.value = name),
    getByCourseId,
    // Narrows to the course first, then to what is due within `days`, a week unless told
    // otherwise.
    getUpcomingByCourseId: (course: Id, days = 7) =>
      assignmentsUnder('upcoming', getByCourseId(course), time.value, days),
    resetState,
  }
})

export default useAssignmentStore
