/*
 * Holds the planning page's state: which kind of plan is shown, the view derived from it, and the
 * actions on a row. A person who isn't known gets the samples, everyone else the stores, and both
 * are used through the same methods. What the user chooses goes into `choice`, from there into
 * `view`, and `shown`, `groups` and `banner` are computed from that view and the plan list. The
 * rows' actions write to the store, and the lists follow from it. Call `load` to open both lists.
 */
import { computed, reactive, ref } from 'vue'
import { type FiveYearPlan, selectedOf } from '#core/five-year'
import type { Plan } from '#core/plan'
import { type PlanKind, periodOf } from '#core/plan-period'
import {
  currentPeriod,
  groupPlans,
  type PlanView,
  periodNames,
  planFigures,
  presentPlans,
  shownPlans,
} from '#core/plan-view'
import { type Id, listOf, sameId } from '#core/value'
import { today } from '@/marlo/helper/today'
import { useExperienceStore } from '@/marlo/store/experience'
import { useFiveYearPlanStore } from '@/marlo/store/fiveYearPlan'
import { usePlanStore } from '@/marlo/store/plan'
import { getStorageSync, setStorageSync } from '@/marlo/store/storage'
import { useUserStore } from '@/marlo/store/user'
import { complain, toast } from '@/phone/feedback'
import { sampleStore, sampleYears } from './samples'

const pinsKey = 'tallora-plan-pins'

/** The plans of one kind, how the user looks at them, and what he does to them in their rows. */
export function usePlanning() {
  const samples = { plans: sampleStore(), years: sampleYears() }
  // Looked up inside a computed so that signing in swaps the samples for the real stores. Go
  // through `store.value` each time: a store kept in a variable would stay the old one.
  const store = computed(() => (useUserStore().isKnown ? usePlanStore() : samples.plans))
  const years = computed(() => (useUserStore().isKnown ? useFiveYearPlanStore() : samples.years))
  /** In the order in which they were made: a year that two of them have belongs to the earlier one. */
  const fiveYearPlans = computed(() => [...years.value.list].reverse())

  const choice = reactive({
    kind: 'week' as PlanKind,
    /** The id of the five-year plan on screen. */
    fiveYearId: '' as Id,
    hidesCompleted: false,
    showsUnfinished: false,
  })
  // Spreading `choice` reads each of its fields, so a change to one of them makes a new view.
  const view = computed(
    (): PlanView => ({
      ...choice,
      today: today.value,
      fiveYearPlans: fiveYearPlans.value,
      selected: selectedOf(fiveYearPlans.value, choice.fiveYearId),
    }),
  )
  const select = ({ id }: FiveYearPlan) => void (choice.fiveYearId = id)

  /** By the ids that the plans had when they were pinned. */
  const pinned = ref(listOf(getStorageSync(pinsKey)) as Id[])
  // A pin may hold the `tempId` a plan had before it got its present id, so both are compared.
  const isPinned = ({ id, tempId }: Plan & { tempId?: string }) =>
    pinned.value.some(known => sameId(known, id) || known === tempId)
  const pins = computed(() => new Set(store.value.list.filter(isPinned).map(({ id }) => id)))
  const shown = computed(() => shownPlans(store.value.list, view.value))
  const groups = computed(() => groupPlans(shown.value, view.value, pins.value))
  // Counts overdue plans of the kind on screen: with two overdue weeks and one overdue month,
  // 'week' gives 2. It is 0 while the unfinished ones are shown.
  const leftOver = computed(() =>
    choice.showsUnfinished
      ? 0
      : store.value.list.filter(({ type, isOverdue }) => isOverdue && type === choice.kind).length,
  )

  const banner = computed(() => {
    const { kind, selected } = view.value
    const { all, completed, open, percent } = planFigures(presentPlans(store.value.list, view.value))
    return {
      ...periodNames(kind, periodOf(kind, today.value, selected), selected),
      all,
      percent,
      figures: [
        { value: all, label: '全部' },
        { value: completed, label: '已完成' },
        { value: open, label: '进行中' },
      ],
    }
  })

  // Asks for both lists side by side and answers true only if both could be opened.
  const load = async () => (await Promise.all([store.value.openList(), years.value.openList()])).every(Boolean)

  /** Plans whose tick, move or deletion is on its way: a second tap does nothing. */
  const busy = new Set<Id>()
  // Shared by tick, move and deletion, so one of them blocks the others for the same plan, while
  // other plans stay free. `finally` releases the id even when the task throws; otherwise the row
  // would stay dead.
  async function once(plan: Plan, task: () => Promise<unknown>) {
    if (busy.has(plan.id)) return
    busy.add(plan.id)
    await task().finally(() => busy.delete(plan.id))
  }

  const toggle = (plan: Plan) =>
    once(plan, async () => {
      if (!(await store.value.toggle(plan))) complain('更新规划失败')
      else if (!plan.completed) void useExperienceStore().earnXP()
    })
  const postpone = (plan: Plan) =>
    once(plan, async () => {
      // The new period follows the plan's own type, not the kind on screen. Points are lost only
      // once the move is saved.
      if (!(await store.value.postpone(plan, currentPeriod(plan.type, view.value)))) return complain('顺延失败')
      toast('顺延成功', { icon: 'success' })
      void useExperienceStore().loseXP()
    })
  const remove = (plan: Plan) =>
    once(plan, async () => {
      if (await store.value.remove(plan.id)) toast('删除成功', { icon: 'success' })
      else complain('删除失败')
    })
  function pin(plan: Plan) {
    // Rebuilds the list from the plans at hand, so a pin made under a `tempId` is written back
    // under the present id. With a and b pinned, pinning c stores a, b, c; tapping c again stores
    // a, b.
    const others = store.value.list.filter(other => other.id !== plan.id && isPinned(other)).map(({ id }) => id)
    const isNew = !isPinned(plan)
    pinned.value = isNew ? [...others, plan.id] : others
    setStorageSync(pinsKey, pinned.value)
    toast(isNew ? '已置顶' : '已取消置顶')
  }

  return {
    store,
    years,
    choice,
    view,
    select,
    pins,
    shown,
    groups,
    leftOver,
    banner,
    load,
    toggle,
    postpone,
    remove,
    pin,
  }
}

export type Planning = ReturnType<typeof usePlanning>
