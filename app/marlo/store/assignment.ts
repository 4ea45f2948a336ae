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
import { fieldsOf, type Id, isOk, listOf } from '#core/value'
import { AssignmentApi } from '@/marlo/api/tallora/assignment'
import { now } from '@/marlo/helper/today'
import { onlineRecords } from './records'

export const useAssignmentStore = defineStore('assignment', () => {
  const assignments = onlineRecords<Assignment>({
    list: (_query, options) => AssignmentApi.getAssignmentList(options),
    detail: AssignmentApi.getAssignmentDetail,
    create: AssignmentApi.createAssignment,
    update: AssignmentApi.updateAssignment,
    remove: AssignmentApi.deleteAssignment,
    payload: buildAssignmentPayload,
    normalize: normalizeAssignment,
  })
  const assignmentList = assignments.list

  const filter = ref<AssignmentFilter>('all')
  const time = computed(() => toDateTimeString(now.value))
  const under = (name: AssignmentFilter) => computed(() => assignmentsUnder(name, assignmentList.value, time.value))
  const upcomingAssignments = under('upcoming')
  const overdueAssignments = under('overdue')
  const byCourse = computed(() => assignmentsByCourse(assignmentList.value))
  const stats = computed(() => assignmentStats(assignmentList.value, time.value))

  async function updateAssignmentStatus(id: Id, status: number) {
    const isDone = isOk(await AssignmentApi.updateAssignmentStatus(id, status))
    if (isDone) assignments.amend(id, { status })
    return isDone
  }
  async function toggleAssignmentComplete(id: Id) {
    const assignment = assignments.find(id)
    const status = assignment && isAssignmentDone(assignment) ? assignmentStatus.open : assignmentStatus.done
    return assignment ? updateAssignmentStatus(id, status) : false
  }

  async function fetchUpcomingAssignments(_days = 7) {
    const reply = await AssignmentApi.getUpcomingAssignments()
    return isOk(reply) ? assignments.readAll(reply) : upcomingAssignments.value
  }
  async function fetchOverdueAssignments() {
    const reply = await AssignmentApi.getOverdueAssignments()
    return isOk(reply) ? assignments.readAll(reply) : overdueAssignments.value
  }
  async function fetchAssignmentStats(course?: Id) {
    const reply = await AssignmentApi.getAssignmentStats(course)
    return isOk(reply) ? reply.data : stats.value
  }
  async function fetchAssignmentsByCourse() {
    const reply = await AssignmentApi.getAssignmentsByCourse()
    if (!isOk(reply)) return byCourse.value
    const groups = Object.entries(fieldsOf(reply.data))
    return Object.fromEntries(groups.map(([course, group]) => [course, listOf(group).map(normalizeAssignment)]))
  }

  const getByCourseId = (course: Id) => byCourse.value[String(course)] ?? []

  function resetState() {
    assignments.setRecords()
    assignments.current.value = null
    filter.value = 'all'
  }

  return {
    assignmentList,
    currentAssignment: assignments.current,
    loading: assignments.loading,
    failed: assignments.failed,
    filter,
    assignmentsByCourse: byCourse,
    upcomingAssignments,
    overdueAssignments,
    pendingAssignments: under('pending'),
    completedAssignments: under('completed'),
    filteredAssignments: computed(() => assignmentsUnder(filter.value, assignmentList.value, time.value)),
    assignmentStats: stats,
    setAssignments: assignments.setRecords,
    fetchAssignmentList: () => assignments.fetchList(),
    openAssignmentList: assignments.openList,
    fetchAssignmentDetail: assignments.fetchDetail,
    createAssignment: assignments.create,
    updateAssignment: assignments.update,
    deleteAssignment: assignments.remove,
    updateAssignmentStatus,
    toggleAssignmentComplete,
    fetchUpcomingAssignments,
    fetchOverdueAssignments,
    fetchAssignmentStats,
    fetchAssignmentsByCourse,
    setFilter: (name: AssignmentFilter) => void (filter.value = name),
    getByCourseId,
    getUpcomingByCourseId: (course: Id, days = 7) =>
      assignmentsUnder('upcoming', getByCourseId(course), time.value, days),
    resetState,
  }
})

export default useAssignmentStore
