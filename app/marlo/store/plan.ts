import { defineStore } from 'pinia'
import { type Ref, shallowRef, watch } from 'vue'
import { type FiveYearPlan, normalizeFiveYearPlans } from '#core/five-year'
import { buildPlanPayload, isLate, normalizePlan, type Plan, planKindOf } from '#core/plan'
import type { PlanKind, PlanPeriod } from '#core/plan-period'
import { normalizeSyncMap } from '#core/plan-view'
import type { Draft, Envelope, Id } from '#core/value'
import { isOk } from '#core/value'
import { PlanApi } from '@/marlo/api/tallora/plan'
import { today } from '@/marlo/helper/today'
import { lastUser } from '@/marlo/session/session'
import { onlineRecords } from './records'
import { getStorageSync, setStorageSync } from './storage'

/** What the device alone keeps of its user's planning. */
function kept<T>(name: string, clean: (stored: unknown) => T): Ref<T> {
  const key = `tallora_${name}_${lastUser() ?? 'guest'}`
  const value = shallowRef(clean(getStorageSync(key)))
  watch(
    value,
    now => {
      try {
        setStorageSync(key, now)
      } catch {} // a full device goes on with what is in memory
    },
    { flush: 'sync' },
  )
  return value
}

export const usePlanStore = defineStore('plan', () => {
  /** What the list was last asked for. */
  let asked: { kind: PlanKind; planCycle: string } = { kind: 'week', planCycle: '' }
  const plans = onlineRecords<Plan>({
    async list({ planType, planCycle }, options) {
      const how = { ...options, isUncovered: true }
      const reply = await PlanApi.getPlanList({ planType }, how)
      return isOk(reply) && Array.isArray(reply.data) ? reply : PlanApi.getPlanListByTypeCycle(planType, planCycle, how)
    },
    detail: PlanApi.getPlanDetail,
    create: PlanApi.createPlan,
    update: PlanApi.updatePlan,
    remove: PlanApi.deletePlan,
    payload: buildPlanPayload,
    normalize: record => normalizePlan(record, asked.kind, today.value),
  })
  const planList = plans.list
  watch(today, day => {
    planList.value = planList.value.map(plan => (isLate(plan, day) ? { ...plan, isOverdue: true } : plan))
  })

  async function loadPlans(kind = asked.kind, planCycle = asked.planCycle) {
    asked = { kind, planCycle }
    await plans.fetchList({ planType: planKindOf(kind).planType, planCycle })
    return !plans.failed.value
  }

  /** What is done to a plan in its row changes the row at once, and no more of it than that. */
  async function change(id: Id, call: Promise<Envelope | false>, fields: Partial<Plan>) {
    const isDone = isOk(await call)
    if (isDone) plans.amend(id, fields)
    return isDone
  }
  const togglePlan = ({ id, completed }: Plan) =>
    change(id, completed ? PlanApi.updatePlan({ id, status: 1 }) : PlanApi.completePlan(id), { completed: !completed })
  const postponePlan = ({ id }: Plan, { start, end, cycle }: PlanPeriod) =>
    change(id, PlanApi.postponePlan(id, cycle), { startDate: start, endDate: end, cycle, isOverdue: false })

  const fiveYearPlans = kept<readonly FiveYearPlan[]>('five_year_plans', normalizeFiveYearPlans)
  const syncMap = kept('plan_sync_map', normalizeSyncMap)
  function syncPlan(id: Id, kinds: readonly PlanKind[]) {
    const { [id]: _before, ...others } = syncMap.value
    syncMap.value = kinds.length ? { ...others, [id]: kinds } : others
  }

  return {
    planList,
    loading: plans.loading,
    failed: plans.failed,
    loadPlans,
    createPlan: (plan: Draft<Plan>) => plans.create(plan),
    updatePlan: (plan: { id: Id } & Draft<Plan>) => plans.update(plan),
    deletePlan: plans.remove,
    togglePlan,
    postponePlan,
    fiveYearPlans,
    syncMap,
    syncPlan,
  }
})

export default usePlanStore
