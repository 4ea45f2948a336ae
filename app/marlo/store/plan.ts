/*
 * Keeps the plans and decides for each whether it is shown as late. The records and their writes
 * come from `offlineRecords`; the list given out is a computed one laid over its list, with
 * `isOverdue` set anew from today or from `ticked`. `toggle` fills `ticked`, while `update`,
 * `postpone` and a new opening of the list let go of it. Opening also sends up the sync targets
 * that were kept on the phone.
 */
import { defineStore } from 'pinia'
import { computed, shallowReactive } from 'vue'
import { buildPlanPayload, isLate, normalizePlan, type Plan, planStatus } from '#core/plan'
import type { PlanPeriod } from '#core/plan-period'
import { type Fields, fieldsOf, type Id, isEqual } from '#core/value'
import { PlanApi } from '@/marlo/api/tallora/plan'
import { today } from '@/marlo/helper/today'
import { offlineRecords, type Update } from '@/marlo/offline/records'
import { writeAll } from '@/marlo/offline/write'
import { sendUp } from './send-up'

/**
 * True only if the completed status is all that is sent besides the id; with one more field it
 * goes as an ordinary update, so that the field isn't lost.
 */
const isTick = ({ id: _id, ...data }: Fields) => isEqual(data, { status: planStatus.completed })

export const usePlanStore = defineStore('plan', () => {
  const plans = offlineRecords<Plan>({
    dataType: 'plan',
    calls: {
      list: PlanApi.getPlanList,
      detail: PlanApi.getPlanDetail,
      create: PlanApi.createPlan,
      update: (data, options) =>
        isTick(data) ? PlanApi.completePlan(data.id, options) : PlanApi.updatePlan(data, options),
      delete: PlanApi.deletePlan,
    },
    payload: buildPlanPayload,
    normalize: record => normalizePlan(record, today.value),
    names: [['note', 'remark']],
  })

  /** A tick leaves a plan's row as it is until the list is opened again: late, or not, as before. */
  const ticked = shallowReactive(new Map<Id, boolean>())
  const list = computed(() =>
    plans.list.value.map(plan => {
      const isOverdue = ticked.get(plan.id) ?? isLate(plan, today.value)
      // An unchanged plan stays the same object, and the stored one is never altered.
      return isOverdue === plan.isOverdue ? plan : { ...plan, isOverdue }
    }),
  )

  async function openList() {
    ticked.clear()
    const isOpen = await plans.openList()
    // Only after a successful opening, because `sendSyncMap` looks its plans up in the list.
    if (isOpen) await sendUp('plan_sync_map', sendSyncMap)
    return isOpen
  }
  /** By the ids of the plans; some of these are gone. */
  async function sendSyncMap(kept: unknown) {
    const known = Object.entries(fieldsOf(kept)).filter(([id]) => plans.find(id))
    return (await writeAll(known, ([id, syncTargets]) => plans.update({ id, syncTargets }))) === known.length
  }

  function toggle({ id, completed, isOverdue }: Plan) {
    // Before the write, so that the row has its lateness fixed when `completed` changes.
    ticked.set(id, isOverdue)
    return plans.update({ id, completed: !completed })
  }
  function update(plan: Update<Plan>) {
    ticked.delete(plan.id)
    return plans.update(plan)
  }
  const postpone = ({ id }: Plan, { start, end, cycle }: PlanPeriod) =>
    update({ id, startDate: start, endDate: end, cycle })

  // The store's own `list`, `openList` and `update` must come after the spread to replace those of
  // `plans`.
  return { ...plans, list, openList, update, toggle, postpone }
})

export default usePlanStore
