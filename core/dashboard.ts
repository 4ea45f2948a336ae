/*
 * Holds the charts that can be chosen, the templates made of them, and the way a user's dashboard
 * is read, extended and sent. Stored data goes through `normalizeDashboard`, which sorts the
 * widgets and numbers them from 0; the payload takes the same path, so both have the same order.
 * Widgets from a template or the palette are made by `newWidget`, whose number keeps their ids
 * apart. The functions return new lists and leave the given ones as they are. Templates look up
 * their charts while the module loads, so the charts must be defined above them.
 */
import { type DateTime, toDateTimeString } from './date'
import { anything, list, oneOf, record, text, whole } from './fields'
import { limited, limitTexts, takes } from './limits'
import { cleaned, type Draft, type Fields, fieldsOf, type Id, idField, idOf, listOf, textOf, toNumber } from './value'

export type ChartType = 'trend' | 'heatmap' | 'scatter' | 'pie' | 'bar'

/**
 * The type, the field check and the reading of stored widgets all draw on this list, so a new size
 * is added here alone.
 */
export const widgetSizes = [
  { value: 'small', text: '小' },
  { value: 'medium', text: '中' },
  { value: 'large', text: '大' },
  { value: 'full', text: '全宽' },
] as const
export type WidgetSize = (typeof widgetSizes)[number]['value']

/** A chart that dashboards can be made of. */
export interface ChartWidgetDef {
  id: WidgetId
  type: ChartType
  name: string
  icon: string
  description: string
  category: 'chart'
  defaultSize: WidgetSize
}

/**
 * The type parameter keeps each id as a literal. With a plain string `WidgetId` would be any
 * string, and the table of sources in dashboard-figures could no longer be checked for gaps.
 */
const widget = <const Id extends string>(
  id: Id,
  type: ChartType,
  defaultSize: WidgetSize,
  icon: string,
  name: string,
  description: string,
) => ({ id, type, name, icon, description, category: 'chart' as const, defaultSize })

/**
 * Left without a type, since `WidgetId` is derived from it and `ChartWidgetDef` in turn refers to
 * `WidgetId`.
 */
const widgets = [
  widget('trend-task', 'trend', 'large', '📈', '任务趋势图', '显示任务完成趋势'),
  widget('trend-finance', 'trend', 'large', '💰', '财务趋势图', '收入支出趋势分析'),
  widget('heatmap-habit', 'heatmap', 'large', '🔥', '习惯热力图', '习惯完成情况热力图'),
  widget('heatmap-activity', 'heatmap', 'large', '📅', '活动热力图', '每日活动强度热力图'),
  widget('scatter-mood-task', 'scatter', 'large', '🎯', '心情-任务相关性', '心情与任务完成的相关性'),
  widget('scatter-spending-productivity', 'scatter', 'large', '💸', '支出-生产力相关性', '支出与生产力关系分析'),
  widget('pie-expense', 'pie', 'medium', '🥧', '支出饼图', '支出类别分布'),
  widget('pie-task-status', 'pie', 'medium', '📊', '任务状态饼图', '任务状态分布'),
  widget('bar-income', 'bar', 'medium', '📊', '收入柱状图', '收入来源统计'),
  widget('bar-goal-progress', 'bar', 'medium', '🎯', '目标进度柱状图', '目标完成情况'),
]
export type WidgetId = (typeof widgets)[number]['id']
export const chartWidgets: readonly ChartWidgetDef[] = widgets
/**
 * Takes any string, as stored dashboards may name a chart that isn't in the list; then it returns
 * undefined.
 */
export const findWidget = (id: string) => chartWidgets.find(each => each.id === id)

export interface DashboardTemplate {
  id: string
  name: string
  icon: string
  description: string
  category: string
  widgets: readonly ChartWidgetDef[]
}
/**
 * The `!` holds because `ids` accepts nothing but ids from `widgets`. The template's own id serves
 * as its category too.
 */
const template = (id: string, icon: string, name: string, description: string, ...ids: WidgetId[]) => ({
  id,
  name,
  icon,
  description,
  category: id,
  widgets: ids.map(id => findWidget(id)!),
})
export const dashboardTemplates: readonly DashboardTemplate[] = [
  template(
    'productivity',
    '⚡',
    '生产力仪表板',
    '任务、目标和相关性分析',
    'trend-task',
    'bar-goal-progress',
    'scatter-mood-task',
  ),
  template('health', '💪', '健康仪表板', '习惯、活动和生活追踪', 'heatmap-habit', 'heatmap-activity'),
  template(
    'finance',
    '💰',
    '财务仪表板',
    '收入、支出和趋势分析',
    'pie-expense',
    'bar-income',
    'trend-finance',
    'scatter-spending-productivity',
  ),
]
export const findTemplate = (id: string) => dashboardTemplates.find(each => each.id === id)

/** A chart as it stands on somebody's dashboard. */
export interface DashboardWidget {
  /** Of its dashboard's widgets no two have the same. */
  id: string
  /**
   * Names the chart, while `id` names this one copy of it: the same chart may stand on a dashboard
   * twice.
   */
  widgetId: string
  title: string
  size: WidgetSize
  /**
   * Counts from 0 without gaps once `placed` has run.
   */
  position: number
  config: Fields
}
export interface CustomDashboard {
  id: Id
  name: string
  /** The template that it was made of, or ''. */
  templateId: string
  /** In their order. */
  widgets: DashboardWidget[]
  createTime: DateTime
}

export const dashboardTexts = limitTexts('dashboard', { name: { name: '仪表板名称', longest: 60 } })
/**
 * Shared by the field check below and whatever lets a user type a title, so that both stop at the
 * same length.
 */
export const widgetTitleLength = 20

export const dashboardFields = takes('dashboard', {
  name: limited(dashboardTexts.name).required,
  templateId: text(50).chosen,
  widgets: list(
    record({
      id: text(100),
      widgetId: text(50),
      title: text(widgetTitleLength).named('组件名称'),
      size: oneOf(...widgetSizes.map(({ value }) => value)).named('组件大小'),
      position: whole,
      config: anything(1000),
    }),
    100,
  ).named('组件'),
})

/**
 * `index` is the place in the stored list, before sorting. It completes a missing id, as in
 * 'pie-expense-0', and stands in for a missing position, so a list without positions keeps its
 * order.
 */
function normalizeWidget(value: unknown, index: number): DashboardWidget {
  const record = fieldsOf(value)
  return {
    id: textOf(record.id) || `${textOf(record.widgetId)}-${index}`,
    widgetId: textOf(record.widgetId),
    title: textOf(record.title),
    size: widgetSizes.find(({ value }) => value === record.size)?.value ?? 'medium',
    position: toNumber(record.position ?? index),
    config: fieldsOf(record.config),
  }
}
/** Numbered by their places. */
export const placed = (widgets: readonly DashboardWidget[]) =>
  widgets.map((widget, position) => (widget.position === position ? widget : { ...widget, position }))

/**
 * Sorting comes before `placed`, which overwrites the positions that the sort needs. Equal
 * positions stay in stored order, because the sort is stable.
 */
export function normalizeDashboard(value?: unknown): CustomDashboard {
  const record = fieldsOf(value)
  return cleaned(record, {
    id: idOf(record.id),
    name: textOf(record.name),
    templateId: textOf(record.templateId),
    widgets: placed(
      listOf(record.widgets)
        .map(normalizeWidget)
        .sort((one, other) => one.position - other.position),
    ),
    createTime: toDateTimeString(record.createTime),
  })
}

/**
 * Normalizing first means that a draft with gaps in its positions or without widget ids is sent
 * complete. The id is taken from the draft itself, and the creation time isn't sent.
 */
export function buildDashboardPayload(dashboard: Draft<CustomDashboard>) {
  const { name, templateId, widgets } = normalizeDashboard(dashboard)
  return { ...idField(dashboard), name, templateId, widgets }
}

/** `number` tells it from others of its dashboard. */
const newWidget = ({ id, name, defaultSize }: ChartWidgetDef, number: number, position: number): DashboardWidget => ({
  id: `${id}-${number}`,
  widgetId: id,
  title: name,
  size: defaultSize,
  position,
  config: {},
})
/**
 * The number is one above the highest at the end of any id, whatever the chart: after
 * 'trend-task-0' and 'pie-expense-4' comes 5. The -1 makes an empty list begin at 0. The new
 * position is the list's length, which carries on the numbering of `placed`.
 */
export function withWidget(widgets: readonly DashboardWidget[], added: ChartWidgetDef) {
  const numbers = widgets.map(({ id }) => toNumber(id.split('-').at(-1)))
  return [...widgets, newWidget(added, Math.max(-1, ...numbers) + 1, widgets.length)]
}
/**
 * The index is both number and position, so ids differ even if a template names a chart twice.
 */
export const widgetsOf = ({ widgets }: DashboardTemplate) => widgets.map((widget, i) => newWidget(widget, i, i))
