// What each chart of a dashboard shows: it follows from the chart's own name and the user's records.
import { type AccountEntry, categoryShares, entriesOf } from './account'
import type { ChartItem } from './chart'
import type { HeatMapData } from './chart-days'
import { correlationOf, type ScatterData, type ScatterPoint } from './chart-scatter'
import type { TrendData } from './chart-trend'
import type { WidgetId } from './dashboard'
import { addDays, type Day } from './date'
import {
  activities,
  type DayFigures,
  type DayRecords,
  dayMoods,
  daySums,
  habitCheckIns,
  tasksDone,
} from './day-figures'
import { type Goal, goalProgress, goalStatus } from './goal'
import { dayTitle, type Month, monthOf } from './month'
import { taskStatusLabel } from './task'
import { groupBy, lookUp } from './value'

/**
 * Goals are narrowed to the fields that charts use, so a test or a page can hand over partial
 * records.
 */
export interface WidgetRecords extends DayRecords {
  goals: readonly Pick<Goal, 'title' | 'status' | 'currentValue' | 'targetValue' | 'checkinRecords'>[]
}
/**
 * `type` decides the shape of `data`, so checking it narrows the rest. The optional fields of pies
 * and bars tell how values are written and what to say when there are none.
 */
export type WidgetFigures =
  | { type: 'trend'; data: TrendData }
  | { type: 'heatmap'; data: HeatMapData }
  | { type: 'scatter'; data: ScatterData; xAxisLabel: string; yAxisLabel: string }
  | { type: 'pie' | 'bar'; data: { items: ChartItem[] }; money?: true; unit?: string; month?: Month; nothing?: string }

/** Up to today, the first one first. */
const lastDays = (count: number, today: Day) => Array.from({ length: count }, (_, i) => addDays(today, i + 1 - count))
/**
 * A day without a figure counts as 0, which keeps the series as long as the list of days and each
 * value at its day's index.
 */
const over = (days: readonly Day[], figures: DayFigures) => days.map(day => figures.get(day) ?? 0)
/**
 * Days are texts of the form year-month-day, so sorting them as texts puts the earliest first;
 * undefined when all the figures are empty.
 */
const firstDay = (...figures: DayFigures[]) => figures.flatMap(each => [...each.keys()]).sort()[0]

/**
 * The 90 days include today: for 2027-01-31 they start at 2026-11-03. Days without an entry in the
 * figures are left out of `activities` instead of being set to 0.
 */
function heatMap(figures: DayFigures, today: Day): WidgetFigures {
  const days = lastDays(90, today)
  const active = days.flatMap(day => (figures.has(day) ? [[day, figures.get(day)!]] : []))
  return {
    type: 'heatmap',
    data: { activities: Object.fromEntries(active), startDate: days[0]!, endDate: today },
  }
}

/** A point for each of the last 90 days of which both figures are known. */
function scatter(
  today: Day,
  [xAxisLabel, x]: [string, (day: Day) => number | undefined],
  [yAxisLabel, y]: [string, (day: Day) => number | undefined],
): WidgetFigures {
  // Returning an empty list drops the day, and a list of one keeps it, so filtering and mapping
  // happen in one pass.
  const points = lastDays(90, today).flatMap((day): ScatterPoint[] => {
    const [across, up] = [x(day), y(day)]
    // Compared with undefined and not by truth, because 0 is a known figure: a day with a mood and
    // no finished task is a point.
    return across === undefined || up === undefined ? [] : [{ x: across, y: up, label: dayTitle(day) }]
  })
  // `Math.max` of nothing is -Infinity, so `statistics` is spread into the data only if there are
  // points; spreading the 0 of an empty list adds no field.
  const most = (of: (point: ScatterPoint) => number) => Math.max(...points.map(of))
  const statistics = { pointCount: points.length, xMax: most(point => point.x), yMax: most(point => point.y) }
  return {
    type: 'scatter',
    data: { points, correlation: correlationOf(points), ...(points.length && { statistics }) },
    xAxisLabel,
    yAxisLabel,
  }
}

/**
 * Shared by the expense pie and the income bars. It covers the calendar month of today, not the
 * last 30 days, and returns that month so that the chart can name it.
 */
function categories(entries: DayRecords['entries'], type: AccountEntry['type'], today: Day) {
  const month = monthOf(today)
  const shares = categoryShares(entriesOf(entries, month), type)
  const items = shares.map(({ category, amount }) => ({ label: category, value: amount }))
  return { data: { items }, money: true as const, month }
}

/** The lists that a chart is made of, and what it shows of them. */
interface Source {
  /**
   * Has to name each list that `show` uses. The types don't tie the two together, since `show` is
   * given the whole of the records: whoever makes it use another list must add that here.
   */
  reads: readonly (keyof WidgetRecords)[]
  show(records: WidgetRecords, today: Day): WidgetFigures
}

/**
 * The key type demands an entry for each widget of `chartWidgets` and refuses others, so a chart
 * added there doesn't compile until it has its source here.
 */
const sources: Record<WidgetId, Source> = {
  'trend-task': {
    reads: ['tasks'],
    show({ tasks }, today) {
      const days = lastDays(30, today)
      const done = tasksDone(tasks, today)
      const series = [{ name: '完成任务', data: over(days, done) }]
      // `since` comes from all the days in `done`, not just the 30 drawn, so it may lie before the
      // first category; it is undefined when nothing was done.
      return { type: 'trend', data: { categories: days, series, since: firstDay(done) } }
    },
  },
  'trend-finance': {
    reads: ['entries'],
    show({ entries }, today) {
      const days = lastDays(90, today)
      const [earned, spent] = [daySums(entries, 'income'), daySums(entries, 'expense')]
      const series = [
        { name: '收入', data: over(days, earned), color: '#16A34A' },
        { name: '支出', data: over(days, spent), color: '#EF4444' },
      ]
      // The earlier of the first income and the first expense, so both lines share one beginning.
      return { type: 'trend', data: { categories: days, series, since: firstDay(earned, spent) } }
    },
  },
  'heatmap-habit': {
    reads: ['habits'],
    show: ({ habits }, today) => heatMap(habitCheckIns(habits), today),
  },
  'heatmap-activity': {
    reads: ['tasks', 'habits', 'goals', 'diaries', 'memos', 'entries'],
    // Takes the records whole, which is why all six lists are named above.
    show: (records, today) => heatMap(activities(records, today), today),
  },
  'scatter-mood-task': {
    reads: ['diaries', 'tasks'],
    show({ diaries, tasks }, today) {
      const [moods, done] = [dayMoods(diaries), tasksDone(tasks, today)]
      // A day without a mood gives undefined and is dropped, while a day without finished tasks
      // counts as 0.
      return scatter(today, ['心情(1-5)', day => moods.get(day)], ['完成任务数', day => done.get(day) ?? 0])
    },
  },
  'scatter-spending-productivity': {
    reads: ['entries', 'tasks'],
    show({ entries, tasks }, today) {
      const [spent, done] = [daySums(entries, 'expense'), tasksDone(tasks, today)]
      // A day counts if money was spent or a task was done on it. With 12 spent and nothing done
      // it is (12, 0); with one task done and nothing spent, (0, 1). Days with neither stay out,
      // or they would pile up at (0, 0) and bend the correlation.
      const spentOn = (day: Day) => spent.get(day) ?? (done.has(day) ? 0 : undefined)
      return scatter(today, ['支出(元)', spentOn], ['完成任务数', day => done.get(day) ?? 0])
    },
  },
  'pie-expense': {
    reads: ['entries'],
    show: ({ entries }, today) => ({
      type: 'pie',
      ...categories(entries, 'expense', today),
      nothing: '这个月还没有支出',
    }),
  },
  'pie-task-status': {
    reads: ['tasks'],
    show({ tasks }) {
      // Ordered by the number of the status, so the slices don't change places with the order of
      // the tasks. Tasks of any date are counted; today plays no part.
      const groups = groupBy(tasks, ({ status }) => status).sort(([one], [other]) => one - other)
      const items = groups.map(([status, group]) => ({ label: taskStatusLabel(status), value: group.length }))
      return { type: 'pie', data: { items } }
    },
  },
  'bar-income': {
    reads: ['entries'],
    show: ({ entries }, today) => ({
      type: 'bar',
      ...categories(entries, 'income', today),
      nothing: '这个月还没有收入',
    }),
  },
  'bar-goal-progress': {
    reads: ['goals'],
    show({ goals }) {
      // Just goals with the active status get a bar; the values are percentages, hence the unit.
      const open = goals.filter(({ status }) => status === goalStatus.active)
      const items = open.map(({ title, currentValue, targetValue }) => ({
        label: title,
        value: goalProgress(currentValue, targetValue),
      }))
      return { type: 'bar', data: { items }, unit: '%' }
    },
  },
}
/** Nothing for a chart that this version of the app doesn't know. */
export const sourceOf = (widgetId: string) => lookUp<Source>(sources, widgetId)
