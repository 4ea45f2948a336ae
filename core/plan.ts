/*
 * Turns plan records of uncertain shape into one form, and drafts of that form back into the body
 * for the server. `normalizePlan` reads and `buildPlanPayload` writes; both share the tables of
 * kinds and states and the reading of the quadrant. `planFields` sets the rules for the same body.
 * Names change on the way: `planCycle` is `cycle` here, `remark` is `note`, and `status` becomes
 * `completed`. Callers pass in today's date, on which lateness depends.
 */
import { type Day, toDateString } from './date'
import { day, list, number, oneOf, text, within } from './fields'
import { limited, limitTexts, takes, usualTexts } from './limits'
import type { PlanKind } from './plan-period'
import { cleaned, type Draft, fieldsOf, type Id, idOf, listOf, lookUp, textOf, toNumber } from './value'

export interface Plan {
  id: Id
  title: string
  type: PlanKind
  startDate: Day
  endDate: Day
  completed: boolean
  note: string
  /** The note under the server's name, which its earlier versions go by. */
  remark?: string
  /**
   * A boolean in the record wins; otherwise it is worked out while normalizing. It doesn't follow
   * a later change of `completed` or `endDate`.
   */
  isOverdue: boolean
  /** 1 to 4: important and urgent, important, urgent, neither. */
  quadrant: number
  category: string
  /** The period that it was made for: '2026-W11', '2026-2031'. */
  cycle: string
  /** The other kinds among whose plans it shows, too. */
  syncTargets: readonly PlanKind[]
}

/** `planType` is the kind's number on the server. */
export const planKinds = [
  { value: 'week', text: '周规划', planType: 1 },
  { value: 'month', text: '月规划', planType: 2 },
  { value: 'year', text: '年规划', planType: 3 },
  { value: 'fiveyear', text: '五年规划', planType: 4 },
] as const satisfies { value: PlanKind; text: string; planType: number }[]
/**
 * Takes only the exact values of the table and falls back to the week, so callers need no check
 * for undefined. Other spellings such as 'five_year' fall back, too; `readKind` understands those.
 */
export const planKindOf = (kind: unknown) => planKinds.find(({ value }) => value === kind) ?? planKinds[0]

export const planStatus = { open: 1, completed: 2 } as const

export const planTags = [
  { value: 'work', text: '工作', icon: '💼' },
  { value: 'study', text: '学习', icon: '📚' },
  { value: 'life', text: '生活', icon: '🏠' },
  { value: 'health', text: '健康', icon: '💪' },
  { value: 'finance', text: '财务', icon: '💰' },
  { value: 'social', text: '社交', icon: '👥' },
  { value: 'hobby', text: '爱好', icon: '🎨' },
] as const

export const planTexts = limitTexts('plan', { title: usualTexts.title, remark: usualTexts.remark })

/**
 * Taken by position. A fifth kind would need a name here and a place in `planType` below, while
 * `syncTargets` gets it from the table.
 */
const [week, month, year, fiveYears] = planKinds.map(({ planType }) => planType)
/**
 * The keys are those that `buildPlanPayload` sends, not those of `Plan`; a field added to one
 * belongs in the other.
 */
export const planFields = takes('plan', {
  title: limited(planTexts.title).required,
  planType: oneOf(week!, month!, year!, fiveYears!).named('规划类型'),
  planCycle: text(20).named('规划周期').chosen,
  startDate: day.named('开始日期'),
  endDate: day.named('结束日期'),
  targetValue: number.or(1),
  currentValue: number,
  status: oneOf(planStatus.open, planStatus.completed).named('状态'),
  remark: limited(planTexts.remark),
  quadrant: within(1, 4).or(4).named('重要程度'),
  category: text(50).named('标签').chosen,
  syncTargets: list(oneOf(...planKinds.map(({ value }) => value)), planKinds.length).named('周期同步'),
})

/** A kind's number, or its name as somebody may spell it. */
function readKind(value: unknown): PlanKind | undefined {
  // A number that no kind has ends here as undefined and isn't tried as a name.
  if (typeof value === 'number') return planKinds.find(({ planType }) => planType === value)?.value
  const name = textOf(value).toLowerCase()
  // 'FIVE_YEAR' is 'five_year' in lower case, then loses its separator and is found as 'fiveyear'.
  return lookUp(
    { week: 'week', month: 'month', year: 'year', fiveyear: 'fiveyear' } as const,
    name.replace(/^five[_-]/, 'five'),
  )
}

/**
 * Whatever isn't exactly 1, 2 or 3 becomes 4, so 0, 5 and 2.5 all count as neither important nor
 * urgent.
 */
function readQuadrant(value: unknown) {
  const quadrant = toNumber(value)
  return [1, 2, 3].includes(quadrant) ? quadrant : 4
}

/**
 * Days compare as text, which works because the year comes first and the parts are padded. A plan
 * isn't late on its last day itself. Without the check for '', a plan with no end would be late at
 * once, as '' sorts before every day.
 */
export const isLate = ({ completed, endDate }: Pick<Plan, 'completed' | 'endDate'>, today: Day) =>
  !completed && endDate !== '' && endDate < today

/**
 * Where a field has several names, the first that isn't null or undefined counts, so an empty
 * `remark` still hides `note`. `syncTargets` comes out in the order of `planKinds`, without
 * duplicates or unknown kinds.
 */
export function normalizePlan(value: unknown, today: Day): Plan {
  const record = fieldsOf(value)
  const endDate = toDateString(record.endDate)
  // Either sign is enough, but both are compared strictly: the text '2' is no completed status.
  const completed = record.status === planStatus.completed || record.completed === true
  return cleaned(record, {
    id: idOf(record.id),
    title: textOf(record.title),
    type: readKind(record.planType ?? record.type ?? record.plan_type) ?? 'week',
    startDate: toDateString(record.startDate),
    endDate,
    completed,
    note: textOf(record.remark ?? record.note),
    isOverdue: typeof record.isOverdue === 'boolean' ? record.isOverdue : isLate({ completed, endDate }, today),
    quadrant: readQuadrant(record.quadrant ?? record.quadrantId ?? record.importance),
    category: textOf(record.category ?? record.tag),
    cycle: textOf(record.planCycle ?? record.cycle),
    syncTargets: planKinds.map(({ value }) => value).filter(kind => listOf(record.syncTargets).includes(kind)),
  })
}

/**
 * Each field is sent even if the draft lacks it: an empty draft gives `planType` 1 and `status` 1,
 * so a partial draft is no partial change. An empty `note` is sent as it is and doesn't fall back
 * to `remark`.
 */
export const buildPlanPayload = (plan: Draft<Plan>) => ({
  title: textOf(plan.title).trim(),
  planType: planKindOf(plan.type).planType,
  planCycle: textOf(plan.cycle),
  startDate: toDateString(plan.startDate),
  endDate: toDateString(plan.endDate),
  targetValue: 1,
  currentValue: 0,
  status: plan.completed === true ? planStatus.completed : planStatus.open,
  remark: textOf(plan.note ?? plan.remark),
  quadrant: readQuadrant(plan.quadrant),
  category: textOf(plan.category),
  syncTargets: listOf(plan.syncTargets),
})
