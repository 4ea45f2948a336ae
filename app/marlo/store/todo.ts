/*
 * Holds the tasks and everything worked out from them: filters, quadrants, day and week views,
 * figures. `offlineRecords` keeps and sends the records; the options given to it say how a task is
 * sent, what a tick adds and which task follows a repeating one. The views build on `taskList`, so
 * a changed record reaches all of them. Dependencies and templates come from their own modules and
 * are returned as part of this store.
 */
import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { addDays, toDateString, toDateTimeString } from '#core/date'
import { followTick } from '#core/repeat'
import { buildTaskPayload, firstDue, lastDayOf, normalizeTask, type Task, taskStatus } from '#core/task'
import { isDueOn, openOnDays, withSteps } from '#core/task-due'
import type { Fields, Id } from '#core/value'
import { fieldsOf, percentOf, rowsOf, textOf, toNumber } from '#core/value'
import { TaskApi } from '@/marlo/api/tallora/task'
import { newId } from '@/marlo/helper/ids'
import { today } from '@/marlo/helper/today'
import { offlineRecords, type Update } from '@/marlo/offline/records'
import { writeAll } from '@/marlo/offline/write'
import { taskTicked } from '@/marlo/seams'
import { automationService } from '@/marlo/service/automation'
import { storedToken } from '@/marlo/session/session'
import { takeBeginning } from '@/phone/early'
import { reminding } from './reminding'
import { taskDependencies } from './todo-dependencies'
import { taskTemplates } from './todo-templates'

const isOpen = (task: Task) => !task.completed
const dueDay = (task: Task) => task.dueDate.slice(0, 10)
/** A tick sends nothing else; the page shows it by itself. */
const isTick = (data: Fields) => Object.keys(data).every(key => ['id', 'status', 'next'].includes(key))

export const useTodoStore = defineStore('todo', () => {
  const tasks = offlineRecords<Task>({
    dataType: 'task',
    calls: {
      list: TaskApi.getTaskList,
      detail: TaskApi.getTaskDetail,
      create: (data, options) => TaskApi.createTask(data, { isUncovered: true, ...options }),
      // A change of only id, status and next goes to the status call; with a title in it, say, it
      // goes to the full update.
      update: (data, options) =>
        isTick(data)
          ? TaskApi.updateTaskStatus(data.id, data.status, data.next, { isUncovered: true, ...options })
          : TaskApi.updateTask(data, { isUncovered: true, ...options }),
      delete: TaskApi.deleteTask,
    },
    payload: buildTaskPayload,
    normalize: normalizeTask,
    // `openOn` is kept beside the shortened list because `unseenToday` needs the day's count,
    // which that list can't give.
    begin: records => ({ list: firstDue(records), openOn: openOnDays(records, today.value) }),
    async early() {
      const found = await takeBeginning(storedToken())
      // Fields beside the rows are kept, as `unseenToday` looks for `tasksToday` and
      // `lessonsToday` among them.
      return { ...fieldsOf(found), list: rowsOf(found).map(fieldsOf) }
    },
    cacheKey: 'tallora-todo-cache',
    names: [
      ['repeatDays', 'repeatWeekdays'],
      ['repeatNthDay', 'monthDay'],
    ],
    // which task follows this one, or was to: until the server has made it, it goes by a temporary id
    adds(data, shown) {
      if (!('status' in data)) return {}
      // Ticking a repeating task gives its follower a new temporary id. Any other status change
      // passes on the `next` already noted, if there is one.
      const isFollowed = data.status === taskStatus.done && toNumber(shown.repeatType) > 0
      return isFollowed ? { next: newId('temp_') } : shown.next ? { next: shown.next } : {}
    },
    follow(after, before, { data, tempId, createdAt }, list) {
      // Nothing follows unless the status really changed and the task repeats or already has a
      // follower.
      if (!before || after.status === before.status || !(before.repeatType || before.next)) return after
      // The day on which the change was made counts, not the day it is worked through: a tick from
      // Monday handled on Tuesday still counts from Monday.
      const day = createdAt ? toDateString(new Date(createdAt)) : today.value
      const { find, drop } = list
      const make = (task: Fields) => {
        // Without an id in the change no follower is put in the list, and the empty text is the
        // answer.
        const next = textOf(data.next)
        if (next)
          list.put({ ...task, id: data.next, tempId, createTime: createdAt && toDateTimeString(new Date(createdAt)) })
        return next
      }
      return { ...after, ...followTick(after, before, day, { find, make, drop }) }
    },
    saved({ operation, data }, { id, title, priority, tags, dueDate }) {
      // Automations are started without waiting for them. An update counts as completion only if
      // the change itself sets the status to done, so a new title on a done task starts nothing.
      const extra = { title, priority, tags, dueDate }
      if (operation === 'create') void automationService.triggerTaskCreated(id, extra)
      if (operation === 'update' && data.status === taskStatus.done)
        void automationService.triggerTaskCompleted(id, extra)
    },
  })
  /** What is left for today beside what shows, as the device's copy says or, where there is none, the server. */
  const unseenToday = computed<{ tasks?: number; lessons?: number }>(before => {
    const begun = tasks.beginning.value
    // `before` is this computed's previous value: once the full list has replaced the beginning,
    // the last figures stay.
    if (!begun) return (tasks.isKnown.value && before) || {}
    // A count sent as `tasksToday` wins over the one in `openOn`. With 7 open today and 3 of them
    // among the rows, `tasks` becomes 4. A count that nobody gave is left out instead of shown as
    // 0.
    const { openOn, tasksToday = fieldsOf(openOn)[today.value], lessonsToday } = begun as Fields
    const shown = begun.list.filter(row => isDueOn(normalizeTask(row), today.value)).length
    return {
      ...(tasksToday !== undefined && { tasks: toNumber(tasksToday) - shown }),
      ...(lessonsToday !== undefined && { lessons: toNumber(lessonsToday) }),
    }
  })
  const order = shallowRef<(a: Task, b: Task) => number>()
  // Sorted on a copy, because `sort` works in place and would reorder the records' own list. Until
  // `sortTasks` is called they keep that list's order.
  const taskList = computed(() => (order.value ? [...tasks.list.value].sort(order.value) : tasks.list.value))

  /** All that there are: what the list begins with tells no figures. */
  const hasAll = computed(() => taskList.value.length > 0 && !tasks.isBeginning.value)

  const filter = ref('all')
  const sortBy = ref('createTime')
  const links = taskDependencies()
  const patterns = taskTemplates(tasks.learn)

  const openTasks = computed(() => taskList.value.filter(isOpen))
  const tasksByPriority = computed(() => {
    const of = (priority: number) => openTasks.value.filter(task => task.priority === priority)
    return { quadrant1: of(1), quadrant2: of(2), quadrant3: of(3), quadrant4: of(4) }
  })
  // Finds open tasks whose span touches the given days, both ends included. One due on the 10th
  // and lasting to the 12th shows on the 11th, as 12 >= 11 and 10 <= 11. Tasks without a due date
  // are left out.
  const dueBetween = (first: string, last: string) =>
    openTasks.value.filter(task => task.dueDate && lastDayOf(task) >= first && dueDay(task) <= last)
  const todayTasks = computed(() => dueBetween(today.value, today.value))
  const weekTasks = computed(() => {
    // A date without a time is parsed as UTC, so the weekday must be read as UTC too, or it could
    // be a day off. On a Wednesday this goes back 3 days; the week ends on Saturday.
    const sunday = addDays(today.value, -new Date(today.value).getUTCDay())
    return dueBetween(sunday, addDays(sunday, 6))
  })
  const completedTasks = computed(() => taskList.value.filter(task => task.completed))
  const completionRate = computed(() => percentOf(completedTasks.value.length, taskList.value.length))
  const filteredTasks = computed(() => {
    if (filter.value === 'today') return todayTasks.value
    if (filter.value === 'week') return weekTasks.value
    // 'all' and any unknown value give the open tasks; done ones show only under 'completed'.
    return filter.value === 'completed' ? completedTasks.value : openTasks.value
  })
  const taskStats = computed(() => {
    const total = taskList.value.length
    const completed = completedTasks.value.length
    return { total, pending: total - completed, completed, completionRate: completionRate.value }
  })

  function setFilter(value: string) {
    filter.value = value
  }
  function sortTasks(key: string) {
    sortBy.value = key
    const orders: Record<string, (a: Task, b: Task) => number> = {
      // Tasks with an empty due date come first, since empty text sorts before any other.
      dueDate: (a, b) => a.dueDate.localeCompare(b.dueDate),
      priority: (a, b) => a.priority - b.priority,
    }
    const newestFirst = (a: Task, b: Task) => b.createdAt.localeCompare(a.createdAt)
    // Any other key, 'createTime' included, means newest first.
    order.value = orders[key] ?? newestFirst
  }

  // `update` answers null when the change was not taken.
  const updateTaskStatus = async (id: Id, status: number) => (await tasks.update({ id, status })) !== null
  async function toggleTaskComplete(id: Id) {
    const task = tasks.find(id)
    if (!task) return false
    if (task.completed) return updateTaskStatus(id, taskStatus.open)
    const isDone = await updateTaskStatus(id, taskStatus.done)
    // Runs only for a tick that was taken, not when a task is opened again.
    if (isDone) taskTicked.run()
    return isDone
  }
  // True only if every task was written; after false, some of them may still be done.
  const batchCompleteTasks = async (ids: Id[]) =>
    (await writeAll(ids, id => updateTaskStatus(id, taskStatus.done))) === ids.length

  // The links and templates keep refs of their own, which `tasks.reset` doesn't reach.
  function resetState() {
    tasks.reset()
    filter.value = 'all'
    sortBy.value = 'createTime'
    order.value = undefined
    links.dependencies.value = []
    patterns.templates.value = []
    patterns.currentTemplate.value = null
  }

  return {
    taskList,
    currentTask: tasks.current,
    isBeginning: tasks.isBeginning,
    isKnown: tasks.isKnown,
    unseenToday,
    hasAll,
    loading: tasks.loading,
    failed: tasks.failed,
    findTask: tasks.find,
    filter,
    sortBy,
    tasksByPriority,
    todayTasks,
    weekTasks,
    completedTasks,
    completionRate,
    filteredTasks,
    taskStats,
    setTasks: tasks.setRecords,
    fetchTaskList: tasks.fetchList,
    openTaskList: tasks.openList,
    fetchTaskDetail: tasks.fetchDetail,
    setFilter,
    sortTasks,
    resetState,
    createTask: reminding(tasks.create, ({ reminderTime }) => reminderTime !== ''),
    updateTask: reminding(
      ({ before, ...change }: Update<Task>) => {
        // The task as the caller opened it goes before the one held now. `before` is taken out of
        // the change so that `withSteps` doesn't see it as a field, and is then passed on to
        // `update`.
        const opened = before ? normalizeTask(before) : tasks.find(change.id)
        return tasks.update({ ...withSteps(opened, change), before })
      },
      (_, change) => !!change.reminderTime,
    ),
    deleteTask: tasks.remove,
    updateTaskStatus,
    toggleTaskComplete,
    batchCompleteTasks,
    ...links,
    ...patterns,
  }
})

export default useTodoStore
