import { computed, ref, watch } from 'vue'
import { type Assignment, assignmentsOn } from '#core/assignment'
import type { SyncState } from '#core/change'
import type { Course } from '#core/course'
import { coursesOn, type WeekDay, weekOf } from '#core/course-week'
import { type Exam, examsOn } from '#core/exam'
import { today } from '@/marlo/helper/today'
import { useAssignmentStore } from '@/marlo/store/assignment'
import { useExamStore } from '@/marlo/store/exam'
import { useScheduleStore } from '@/marlo/store/schedule'

/** What the colours of the week say. */
export const kindColors = { course: '#3b82f6', assignment: '#f59e0b', exam: '#ef4444' } as const

/** The pages that change a record of the week. */
export const editRoutes = {
  course: '/pages/schedule/edit',
  assignment: '/pages/schedule/assignment-edit',
  exam: '/pages/schedule/exam-edit',
} as const

export interface StudyDay extends WeekDay {
  courses: (Course & SyncState)[]
  assignments: Assignment[]
  exams: Exam[]
}

/** This week from Monday to Sunday, and the day of it that is looked at. */
export function useWeek() {
  const chosen = ref(today.value)
  watch(today, day => (chosen.value = day))
  const days = computed<StudyDay[]>(() =>
    weekOf(today.value).map(weekDay => ({
      ...weekDay,
      courses: coursesOn(useScheduleStore().scheduleList, weekDay.day),
      assignments: assignmentsOn(useAssignmentStore().assignmentList, weekDay.day),
      exams: examsOn(useExamStore().examList, weekDay.day),
    })),
  )
  const shown = computed(() => days.value.find(({ day }) => day === chosen.value))
  return { chosen, days, shown }
}
