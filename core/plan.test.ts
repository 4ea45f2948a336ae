/*
 * Checks plans from the server's record to the lists, banner and form of the planning tab. Most
 * cases use one week, that of Wednesday 11 March 2026, and a view that each test alters only where
 * it matters. Periods are worked out first, because grouping, counting and editing all rest on
 * them. The later tests follow a plan through a form and back, where a wrong period would move it
 * unasked.
 */
import { expect, test } from 'vitest'
import { firstFiveYearPlan as first, fiveYearsOf, selectedOf } from './five-year'
import { buildPlanPayload, normalizePlan, type Plan } from './plan'
import { asKind, newPlanForm, planFormOf, planOf, timeText } from './plan-form'
import { type PlanKind, periodOf, periodOfCycle, weekNumberOf } from './plan-period'
import { currentPeriod, groupPlans, type PlanView, periodNames, planLabel, presentPlans, shownPlans } from './plan-view'

/**
 * It shares 2031 with the first plan, since both years of a span count; the tests below need that
 * overlap to see which one a plan belongs to.
 */
const second = { ...first, id: '5y-2', label: '二五计划', startYear: 2031, endYear: 2036 }
const viewOn = (today: string, more: Partial<PlanView> = {}): PlanView => ({
  kind: 'week',
  today,
  fiveYearPlans: [first],
  selected: first,
  hidesCompleted: false,
  showsUnfinished: false,
  ...more,
})
/**
 * Lateness is judged against 11 March here, whatever day a test later gives to its view.
 */
const plan = (id: number, startDate: string, more: object = {}): Plan =>
  normalizePlan({ id, startDate, ...more }, '2026-03-11')

// A week takes its year from its Monday. 1 January 2026 falls in the week of 29 December 2025,
// which is 364 days after Monday 30 December 2024, so 364 / 7 + 1 = 53. 2040 begins on a Sunday
// and ends on a Monday, which gives it a week 54.
test.each([
  ['week', '2026-03-11', '2026-03-09', '2026-03-15', '2026-W11'],
  ['week', '2026-01-01', '2025-12-29', '2026-01-04', '2025-W53'],
  ['week', '2026-01-05', '2026-01-05', '2026-01-11', '2026-W02'],
  ['week', '2018-01-01', '2018-01-01', '2018-01-07', '2018-W01'],
  ['week', '2040-12-31', '2040-12-31', '2041-01-06', '2040-W54'],
  ['month', '2028-02-10', '2028-02-01', '2028-02-29', '2028-02'],
  ['year', '2026-03-11', '2026-01-01', '2026-12-31', '2026'],
  ['fiveyear', '2040-01-01', '2026-01-01', '2031-12-31', '2026-2031'],
] as const)('a plan for the %s of %s: %s to %s, %s', (kind, day, start, end, cycle) => {
  expect(periodOf(kind, day, first)).toEqual({ start, end, cycle })
  // Reading the cycle back must give the same period, as a cycle is all that some callers have to
  // go by.
  expect(periodOfCycle(cycle)).toEqual({ start, end, cycle })
})

test('a cycle that no calendar has names no period', () => {
  // The week texts fit the pattern but fail the way back: W01 of 2026 leads to 1 January, whose
  // cycle is 2025-W53. '2031-2026' does come back as itself and is refused because it would end
  // before it starts.
  const wrong = ['', '2026-W01', '2026-W54', '2026-W00', '2026-13', '2031-2026', '2026-3', "2026' --"]
  expect(wrong.map(periodOfCycle)).toEqual(wrong.map(() => undefined))
  // The number alone counts within the day's own year, so it is 1 here, while the cycle of the
  // same day says 53.
  expect(weekNumberOf('2026-01-01')).toBe(1)
})

test('the records of every server become plans, and plans what the server keeps', () => {
  const read = (record: object) => normalizePlan(record, '2026-03-11')
  // 'constructor' is a name that every plain object inherits, so a careless lookup would find
  // something there; it has to become a week like other unknown kinds.
  const kinds = [4, 'Five-Year', 'five_year', 7, '2', 'constructor'].map(planType => read({ planType }).type)
  expect(kinds).toEqual(['fiveyear', 'fiveyear', 'fiveyear', 'week', 'week', 'week'])
  const quadrants = [{ quadrant: '3' }, { quadrant: 0 }, { importance: 1 }, { quadrant: null, quadrantId: 2 }, {}]
  expect(quadrants.map(record => read(record).quadrant)).toEqual([3, 4, 1, 2, 4])
  // A plan is late only after its last day, so one that ends today is not. Being done, or a record
  // that says it is not overdue, also settles it.
  const late = [{}, { status: 2 }, { isOverdue: false }, { endDate: '2026-03-11' }]
  expect(late.map(more => read({ endDate: '2026-03-10', ...more }).isOverdue)).toEqual([true, false, false, false])

  const stored = {
    title: '报告',
    planType: 1,
    planCycle: '2026-W11',
    startDate: '2026-03-09',
    endDate: '2026-03-15',
    status: 2,
    remark: '数据',
    quadrant: 2,
    category: 'work',
    syncTargets: ['month'],
  }
  expect(buildPlanPayload(read(stored))).toEqual({ ...stored, targetValue: 1, currentValue: 0 })
})

test('the present period stands first, then the coming ones, then those that are over', () => {
  const starts = ['2026-03-02', '2026-03-09', '2026-03-16', '2026-03-23', '2026-02-23']
  const groups = groupPlans(
    starts.map((start, i) => plan(i, start)),
    viewOn('2026-03-11'),
    new Set(),
  )
  // Periods from the present one on run forwards, those that are over run backwards, so the latest
  // past week is the nearest.
  expect(groups.map(({ start }) => start)).toEqual([
    '2026-03-09',
    '2026-03-16',
    '2026-03-23',
    '2026-03-02',
    '2026-02-23',
  ])
  expect(groups[0]).toMatchObject({ title: '2026年/第11周', range: '3月9日 — 3月15日' })

  const alike = [9, 10, 100, 7, 8].map(id => plan(id, '2026-03-09', { status: id === 7 ? 2 : 1 }))
  const [group] = groupPlans(alike, viewOn('2026-03-11'), new Set([8]))
  // 8 is pinned and 7 is done. The others are ordered by their ids as text, which puts 10 and 100
  // before 9.
  expect(group?.plans.map(({ id }) => id)).toEqual([8, 10, 100, 9, 7])
})

test('banner and group call a week by its Monday', () => {
  // Both days lie in one week, so the turn of the year must not change its name.
  for (const today of ['2025-12-31', '2026-01-01'])
    expect(periodNames('week', currentPeriod('week', viewOn(today)), first)).toEqual({
      year: '2025年',
      title: '第 53 周',
      group: '2025年/第53周',
      range: '12月29日 — 1月4日',
    })
})

test('a list shows its own kind and what is synced to it; what is late or done only if it is wanted', () => {
  const plans = [
    plan(1, '2026-03-09', { syncTargets: ['month', 'decade'] }),
    plan(2, '2026-03-02', { endDate: '2026-03-08' }),
    plan(3, '2026-03-09', { status: 2 }),
    plan(4, '2026-03-01', { planType: 2 }),
  ]
  // Plan 2 ended on 8 March and is late, plan 3 is done, and plan 4 is for a month; plan 1 is for
  // a week but synced to the month.
  const idsIn = (more: Partial<PlanView>) => shownPlans(plans, viewOn('2026-03-11', more)).map(({ id }) => id)
  expect(idsIn({})).toEqual([1, 3])
  expect(idsIn({ showsUnfinished: true, hidesCompleted: true })).toEqual([1, 2])
  expect(idsIn({ kind: 'month' })).toEqual([1, 4])

  // the banner names a period, and counts what was planned for it
  const countedOn = (today: string) => presentPlans(plans, viewOn(today, { hidesCompleted: true })).map(({ id }) => id)
  // Plan 3 is counted on 11 March although the view hides what is done, and plan 2 although it is
  // late.
  expect(['2026-03-08', '2026-03-11', '2026-03-16'].map(countedOn)).toEqual([[2], [1, 3], []])
})

test('a plan for five years stays with those that it was made for', () => {
  const view = viewOn('2026-03-11', { kind: 'fiveyear', fiveYearPlans: [first, second], selected: second })
  // Without an earlier form the plan counts as moved, so planOf writes the whole period, taken
  // from the selected five years and not from today.
  const fields = planOf({ ...newPlanForm(view), title: '房子' }, view)
  expect(fields).toMatchObject({ type: 'fiveyear', startDate: '2031-01-01', endDate: '2036-12-31', cycle: '2031-2036' })
  const made = normalizePlan({ ...fields, id: 1 }, view.today)
  expect([shownPlans([made], view).length, shownPlans([made], { ...view, selected: first }).length]).toEqual([1, 0])
  expect(planLabel(made, view)).toBe('二五规划')

  // its end is moved; it is deleted; all are deleted
  const shorter = { ...second, endYear: 2035 }
  // Passing an empty list shows the label used when no five-year plan is left.
  const belongs = (...plans: (typeof first)[]) => fiveYearsOf(made, plans, selectedOf(plans, '')).label
  expect([belongs(first, shorter), belongs(first), belongs()]).toEqual(['二五计划', '一五计划', '五年规划'])
  // a plan of another kind belongs where it begins
  expect(fiveYearsOf(plan(2, '2031-03-10'), [first, second], second)).toBe(first)
})

test('an edit writes what was changed, and the period only if the plan was moved', () => {
  const view = viewOn('2026-03-11')
  const before = planFormOf(plan(1, '2026-01-31', { title: '旧' }), view)
  // Only the title differs, so no dates are written: 31 January stays the start, though the week
  // around it begins on the 26th.
  expect(planOf({ ...before, title: '新' }, view, before)).toEqual({ title: '新' })
  const moves: [PlanKind, string, string, string][] = [
    ['month', '2026-01-31', '2026-01', '2026年1月1日 — 2026年1月31日'],
    ['week', '2026-01-01', '2025-W53', '2025年12月29日 — 2026年1月4日'],
    ['fiveyear', '2026-01-31', '2026-2031', '2026年 — 2031年'],
  ]
  for (const [planType, startDate, cycle, told] of moves) {
    const form = { ...before, planType, startDate }
    // In the five-year case the start day is the same as before; the new kind alone makes it a
    // move, and fiveYearId picks the years.
    expect([planOf(form, view, before).cycle, timeText(form, view)]).toEqual([cycle, told])
  }
})

test.each<[string, PlanKind, string, PlanKind, string]>([
  ['2026-01-02', 'week', '2025-12-29', 'month', '2026-01'], // it began in December, and is still on
  ['2026-01-02', 'week', '2025-12-22', 'month', '2025-12'], // that week is over
  ['2026-01-20', 'month', '2026-01-01', 'week', '2026-W04'],
  ['2026-01-20', 'month', '2026-02-01', 'week', '2026-W05'],
  ['2026-01-20', 'fiveyear', '2026-01-01', 'month', '2026-01'],
])('on %s, a plan for the %s of %s becomes one for the %s %s', (today, planType, startDate, kind, cycle) => {
  const view = viewOn(today)
  const form = { ...newPlanForm(view), planType, startDate }
  // Row one: the week from 29 December holds 2 January, so the month is today's. Row four:
  // February does not hold 20 January, so its first day is kept, a Sunday in the week of 26
  // January, W05.
  expect(planOf(asKind(form, kind, view), view).cycle).toBe(cycle)
})
