/*
 * Keeps exams as offline records and answers them by day, type, course and state. The lists are
 * computed from `examList`; the variants that fetch ask for the list first and then filter what
 * the store holds. The schedule store is asked when a course name must become an id or the
 * reverse. Creating and updating are wrapped in `reminding`, each with a test of whether a
 * reminder is wanted.
 */
import { defineStore } from 'pinia'
import { computed } from 'vue'
import { daysUntil } from '#core/date'
import {
  buildExamPayload,
  type Exam,
  examStatus,
  examsAhead,
  examsBetween,
  examsByDay,
  normalizeExam,
} from '#core/exam'
import type { Id } from '#core/value'
import { ExamApi } from '@/marlo/api/tallora/exam'
import { today } from '@/marlo/helper/today'
import { offlineRecords } from '@/marlo/offline/records'
import { reminding } from './reminding'
import { useScheduleStore } from './schedule'

/** Forms tell a course by its name. */
function courseCalled(name: string) {
  // An empty name matches no course, so an exam without one isn't tied to a nameless course. Of
  // several courses with the same name the last in the list is taken.
  const courses = useScheduleStore().courseList.filter(course => name && course.courseName === name)
  return courses.at(-1)?.id ?? null
}

export const useExamStore = defineStore('exam', () => {
  const exams = offlineRecords<Exam>({
    dataType: 'exam',
    calls: {
      list: ExamApi.getExamList,
      detail: ExamApi.getExamDetail,
      create: ExamApi.createExam,
      update: ExamApi.updateExam,
      delete: ExamApi.deleteExam,
    },
    payload(exam) {
      const data = buildExamPayload(exam)
      // An id in the exam wins; the name is looked up only without one.
      return { ...data, courseId: data.courseId ?? courseCalled(data.courseName) }
    },
    normalize: normalizeExam,
    names: [
      ['courseId', 'courseName'],
      ['examDate', 'date'],
      ['location', 'classroom'],
      ['hasReminder', 'reminderEnabled'],
    ],
  })
  const examList = exams.list

  // An exam of today still counts as ahead.
  const notOver = computed(() => examsByDay(examList.value.filter(exam => exam.examDate >= today.value)))
  const completedExams = computed(() => examList.value.filter(({ status }) => status === examStatus.done))
  const pendingExams = computed(() => examList.value.filter(({ status }) => status === examStatus.open))
  const examsByType = (type: string) => examList.value.filter(({ examType }) => examType === type)
  const examsByCourse = (course?: string) => examList.value.filter(({ courseName }) => courseName === course)

  return {
    examList,
    currentExam: exams.current,
    loading: exams.loading,
    failed: exams.failed,
    isKnown: exams.isKnown,
    upcomingExams: computed(() => notOver.value.slice(0, 5)),
    examsByType,
    examsByCourse,
    examCount: computed(() => examList.value.length),
    completedExams,
    pendingExams,
    setExams: exams.setRecords,
    fetchExamList: exams.fetchList,
    openExamList: exams.openList,
    fetchExamDetail: exams.fetchDetail,
    createExam: reminding(exams.create, ({ hasReminder }) => hasReminder),
    updateExam: reminding(exams.update, (_, change) => change.hasReminder === true),
    deleteExam: exams.remove,
    // Answers all that aren't over, where `upcomingExams` stops at five.
    fetchUpcomingExams: () => exams.fetchList().then(() => notOver.value),
    fetchExamsByType: (type: string) => exams.fetchList().then(() => examsByType(type)),
    // Exams are matched by course name, so the id is turned into one after the fetch; an unknown
    // id matches no exam that names a course.
    fetchExamsByCourse: (course: Id) =>
      exams.fetchList().then(() => examsByCourse(useScheduleStore().findSchedule(course)?.name)),
    fetchExamsByDateRange: (from: string, to: string) =>
      exams.fetchList().then(() => examsBetween(examList.value, from, to)),
    fetchExamsNeedReminder: () =>
      exams.fetchList().then(() => examsAhead(examList.value, today.value).filter(({ hasReminder }) => hasReminder)),
    calculateDays: daysUntil,
  }
})

export default useExamStore
