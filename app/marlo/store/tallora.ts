import { defineStore } from 'pinia'
import { computed, shallowRef } from 'vue'
import { taskStatus } from '#core/task'
import { isDueOn } from '#core/task-due'
import { type Fields, type Id, isRecord } from '#core/value'
import { DashboardApi } from '@/marlo/api/tallora/dashboard'
import { today } from '@/marlo/helper/today'
import { useTodoStore } from './todo'

/** The user's day: the server's summary of it, and the tasks in it. */
export const useHomeDataStore = defineStore('tallora', () => {
  const dashboardData = shallowRef<Fields | null>(null)
  async function loadDashboardData() {
    const reply = await DashboardApi.getTodayData()
    if (!reply || !isRecord(reply.data)) return
    dashboardData.value = reply.data
    return reply.data
  }
  function saveTodayDiaryStatus(hasTodayDiary: boolean) {
    if (dashboardData.value) dashboardData.value = { ...dashboardData.value, diaryStatus: { hasTodayDiary } }
  }
  function clearData() {
    dashboardData.value = null
  }

  const taskData = computed(() => {
    const { taskList, tasksByPriority } = useTodoStore()
    return {
      /** Done ones, too; and what was written down today, for no day. */
      todayTasks: taskList.filter(task =>
        task.dueDate ? isDueOn(task, today.value) : task.createdAt.startsWith(today.value),
      ),
      quadrant: {
        urgentImportant: tasksByPriority.quadrant1,
        importantNotUrgent: tasksByPriority.quadrant2,
        urgentNotImportant: tasksByPriority.quadrant3,
        notUrgentNotImportant: tasksByPriority.quadrant4,
      },
    }
  })
  /** Both lists are views of the same tasks. */
  const loadTasks = () => useTodoStore().openTaskList()
  /** 0 when it is done. */
  const completeTask = async (id: Id) => ((await useTodoStore().updateTaskStatus(id, taskStatus.done)) ? 0 : 1)

  return {
    dashboardData,
    loadDashboardData,
    saveTodayDiaryStatus,
    clearData,
    taskData,
    getTodayOverview: loadTasks,
    getQuadrantTasks: loadTasks,
    completeTask,
  }
})

export default useHomeDataStore
