/*
 * Checks how stored widgets are ordered and numbered, and what the charts show for a few small
 * records. The charts are reached through `sourceOf`, as a pair with the palette in
 * `chartWidgets`, so a chart known to one and not to the other fails here.
 */
import { expect, test } from 'vitest'
import { chartWidgets, dashboardTemplates, findWidget, normalizeDashboard, widgetsOf, withWidget } from './dashboard'
import { sourceOf } from './dashboard-figures'

/**
 * The last day of January, so the first of the month still counts and 31 December falls just
 * outside.
 */
const today = '2027-01-31'
const nothing = { tasks: [], habits: [], goals: [], diaries: [], memos: [], entries: [] }
const entry = (date: string, amount: number, category = '餐饮') => ({
  type: 'expense' as const,
  amount,
  category,
  date,
})

test('widgets stand in their order, each with an id of its own', () => {
  const { widgets } = normalizeDashboard({
    widgets: [
      { widgetId: 'pie-expense', position: 2, size: 'huge' },
      { widgetId: 'trend-task', position: 0 },
    ],
  })
  // Positions 2 and 0 close up to 1 and 0, and the unknown size becomes medium.
  expect(widgets).toMatchObject([
    { widgetId: 'trend-task', position: 0 },
    { widgetId: 'pie-expense', position: 1, size: 'medium' },
  ])
  // The template's widgets are numbered 0 and 1, and the first is taken away. Numbering the new
  // one by the length of the list would give 1 a second time.
  const made = widgetsOf(dashboardTemplates[1]!)
  const more = withWidget(made.slice(1), findWidget('heatmap-activity')!)
  expect(more.map(({ id }) => id)).toEqual(['heatmap-activity-1', 'heatmap-activity-2'])
})

test('every chart of the palette can be drawn for someone who has written nothing yet', () => {
  for (const { id, type } of chartWidgets) expect(sourceOf(id)?.show(nothing, today).type).toBe(type)
  // Plain objects inherit a `constructor`, which must not be taken for a chart.
  expect(sourceOf('constructor')).toBeUndefined()
})

test('expenses are those of this month, largest first, to the fen', () => {
  // In floating point 0.1 + 0.2 is 0.30000000000000004, so the sum has to be rounded to match 0.3.
  const entries = [entry(today, 0.1), entry('2027-01-01', 0.2), entry(today, 5, '交通'), entry('2026-12-31', 9)]
  expect(sourceOf('pie-expense')?.show({ ...nothing, entries }, today)).toMatchObject({
    data: {
      items: [
        { label: '交通', value: 5 },
        { label: '餐饮', value: 0.3 },
      ],
    },
    month: '2027-01',
  })
})

test('a day counts for a comparison when something is known of it', () => {
  const tasks = [{ status: 2, completeTime: '2027-01-30T10:00:00' }]
  const records = { ...nothing, tasks, entries: [entry(today, 12)], diaries: [{ diaryDate: today, mood: 1 }] }
  expect(sourceOf('scatter-spending-productivity')?.show(records, today).data).toMatchObject({
    points: [
      { x: 0, y: 1 },
      { x: 12, y: 0 },
    ],
    correlation: null,
  })
  // The task was done on 30 January, a day without a mood, so that day gives no point here.
  expect(sourceOf('scatter-mood-task')?.show(records, today).data).toMatchObject({ points: [{ x: 1, y: 0 }] })
})
