import { defineStore } from 'pinia'
import { computed } from 'vue'
import { daysUntil } from '#core/date'
import { buildExamPayload, type Exam, examStatus, examsByDay, normalizeExam } from '#core/exam'
import { type Id, isOk } from '#core/value'
import { ExamApi } from '@/marlo/api/tallora/exam'
import { today } from '@/marlo/helper/today'
import { onlineRecords } from './records'

export const useExamStore = defineStore('exam', () => {
  const exams = onlineRecords<Exam>({
    list: ExamApi.getExamList,
    detail: ExamApi.getExamDetail,
    create: ExamApi.createExam,
    update: ExamApi.updateExam,
    remove: ExamApi.deleteExam,
    payload: buildExamPayload,
    normalize: normalizeExam,
    names: [
      ['examDate', 'date'],
      ['location', 'classroom'],
      ['hasReminder', 'reminderEnabled'],
    ],
  })
  const examList = exams.list

  const upcomingExams = computed(() =>
    examsByDay(examList.value.filter(exam => exam.examDate >= today.value)).slice(0, 5),
  )
  const completedExams = computed(() => examList.value.filter(({ status }) => status === examStatus.done))
  const pendingExams = computed(() => examList.value.filter(({ status }) => status === examStatus.open))

  async function fetchUpcomingExams() {
    const reply = await ExamApi.getUpcomingExams()
    if (!isOk(reply)) return []
    examList.value = exams.readAll(reply)
    return examList.value
  }

  return {
    examList,
    currentExam: exams.current,
    loading: exams.loading,
    failed: exams.failed,
    upcomingExams,
    examsByType: (type: string) => examList.value.filter(({ examType }) => examType === type),
    examsByCourse: (course: string) => examList.value.filter(({ courseName }) => courseName === course),
    examCount: computed(() => examList.value.length),
    completedExams,
    pendingExams,
    setExams: exams.setRecords,
    fetchExamList: exams.fetchList,
    openExamList: exams.openList,
    fetchExamDetail: exams.fetchDetail,
    createExam: exams.create,
    updateExam: exams.update,
    deleteExam: exams.remove,
    fetchUpcomingExams,
    fetchExamsByType: async (type: string) => exams.readAll(await ExamApi.getExamsByType(type)),
    fetchExamsByCourse: async (course: Id) => exams.readAll(await ExamApi.getExamsByCourse(course)),
    fetchExamsByDateRange: async (from: string, to: string) =>
      exams.readAll(await ExamApi.getExamsByDateRange(from, to)),
    fetchExamsNeedReminder: async () => exams.readAll(await ExamApi.getExamsNeedReminder()),
    calculateDays: daysUntil,
  }
})

export default useExamStore
