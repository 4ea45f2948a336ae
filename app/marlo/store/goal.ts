/*
 * Keeps the user's goals as offline records and treats a check-in as an event on such a record
 * rather than as an edit. The event carries a `checkIn` flag: `apply` works out from it what
 * becomes of the goal, and `update` chooses the endpoint by it. What the server answers is handed
 * back to the records with `learn`. The active goals and the completion rate are computed from the
 * one list, so they follow each change of it.
 */
import { defineStore } from 'pinia'
import { computed } from 'vue'
import { toDateString } from '#core/date'
import {
  buildGoalPayload,
  checkInOn,
  type Goal,
  goalStatus,
  goalStatusOf,
  isJustReached,
  normalizeGoal,
  takeBackOn,
  withoutCheckIns,
} from '#core/goal'
import { type Id, isOk, isRecord, percentOf } from '#core/value'
import { GoalApi } from '@/marlo/api/tallora/goal'
import { offlineRecords } from '@/marlo/offline/records'
import { automationService } from '@/marlo/service/automation'

export const useGoalStore = defineStore('goal', () => {
  const goals = offlineRecords<Goal>({
    dataType: 'goal',
    calls: {
      list: GoalApi.getGoalList,
      detail: GoalApi.getGoalDetail,
      create: GoalApi.createGoal,
      async update(data, options) {
        // Three cases: `undefined` is an ordinary edit, `true` a check-in, `false` one taken back.
        // A plain truth test here would send the last as an edit.
        if (data.checkIn === undefined) return GoalApi.updateGoal(data, options)
        const reply = await (data.checkIn
          ? GoalApi.checkIn(data.id, data.remark, options)
          : GoalApi.cancelCheckIn(data.id, options))
        // A failed reply, or one without a record, goes back as it came: nothing is learnt from it
        // and no automation starts.
        if (!isOk(reply) || !isRecord(reply.data)) return reply
        goals.learn(reply.data)
        const goal = normalizeGoal(reply.data)
        // Taking a check-in back never starts the automation. It isn't awaited either, so the
        // reply needn't wait for it.
        if (data.checkIn && isJustReached(goal))
          void automationService.triggerByType('goal_achieved', { recordId: goal.id })
        return reply
      },
      delete: GoalApi.deleteGoal,
    },
    payload: buildGoalPayload,
    normalize: normalizeGoal,
    names: [
      ['targetValue', 'targetCount', 'target', 'progress'],
      ['currentValue', 'currentCount', 'current', 'progress'],
    ],
    apply(goal, { data, createdAt = '' }) {
      const change = data.checkIn ? checkInOn : takeBackOn
      // The day comes from the change's `createdAt`, not from the clock: a check-in made at 23:50
      // and applied after midnight still belongs to the day it was made.
      return { ...goal, ...change(normalizeGoal(goal), toDateString(new Date(createdAt))) }
    },
    follow: goal => ({ ...goal, status: goalStatusOf(normalizeGoal(goal)) }),
  })
  const goalList = goals.list

  const activeGoals = computed(() => goalList.value.filter(({ status }) => status === goalStatus.active))
  const completionRate = computed(() => {
    const completed = goalList.value.filter(({ status }) => status === goalStatus.completed)
    // Measured against the whole list, not against the active goals: 2 completed among 8 give
    // `percentOf(2, 8)`.
    return percentOf(completed.length, goalList.value.length)
  })

  const checkIn = (id: Id, remark = '') => goals.happen(id, { checkIn: true, remark })
  /** Today's was made by mistake. */
  const cancelCheckIn = (id: Id) => goals.happen(id, { checkIn: false })

  return {
    goalList,
    currentGoal: goals.current,
    loading: goals.loading,
    failed: goals.failed,
    activeGoals,
    completionRate,
    findGoal: goals.find,
    setGoals: goals.setRecords,
    fetchGoalList: goals.fetchList,
    openGoalList: goals.openList,
    fetchGoalDetail: goals.fetchDetail,
    createGoal: goals.create,
    updateGoal: (goal: { id: Id } & Partial<Goal>) => goals.update(withoutCheckIns(goal)),
    deleteGoal: goals.remove,
    checkIn,
    checkInGoal: checkIn,
    cancelCheckIn,
    resetState: goals.reset,
  }
})

export default useGoalStore
