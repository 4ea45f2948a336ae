// How a user arranges his dashboard: six widgets in two areas.
import { fieldsOf, listOf, parseJson, textOf, toNumber } from './value'

export type LayoutArea = 'main' | 'aside'
export interface LayoutWidgetInfo {
  id: string
  name: string
  icon: string
  description: string
  category: string
  defaultArea: LayoutArea
  size: 'small' | 'medium' | 'large'
}
/**
 * Holds just what the user can change; name, icon and size stay in `layoutWidgets` and are found
 * by `widgetId`.
 */
export interface LayoutWidgetEntry {
  widgetId: string
  /** The place within the area; 1 for the first. */
  order: number
  visible: boolean
}
export type DashboardLayout = Record<LayoutArea, LayoutWidgetEntry[]>

const widget = (
  id: string,
  [icon, name, description]: [string, string, string],
  defaultArea: LayoutArea,
  size: LayoutWidgetInfo['size'],
  category = id,
): LayoutWidgetInfo => ({ id, name, icon, description, category, defaultArea, size })

/**
 * The sequence matters: within each area it is the default order.
 */
export const layoutWidgets: readonly LayoutWidgetInfo[] = [
  widget('todo', ['📋', '任务清单', '显示今日待办任务'], 'main', 'medium', 'task'),
  widget('schedule', ['📅', '日程表', '查看今天的日程安排'], 'main', 'large'),
  widget('countdown', ['⏰', '倒计时', '重要日期倒计时'], 'aside', 'small'),
  widget('memo', ['📝', '快捷备忘', '快速查看备忘录'], 'aside', 'medium'),
  widget('goal', ['🎯', '目标追踪', '查看目标完成进度'], 'main', 'medium'),
  widget('stats', ['📊', '统计概览', '查看数据统计'], 'aside', 'small'),
]

export function defaultLayout(): DashboardLayout {
  const placed = (area: LayoutArea) =>
    layoutWidgets
      .filter(({ defaultArea }) => defaultArea === area)
      .map(({ id }, i) => ({ widgetId: id, order: i + 1, visible: true }))
  return { main: placed('main'), aside: placed('aside') }
}

/**
 * Only an explicit false hides a widget; an entry that says nothing of it is shown.
 */
const entryOf = (value: unknown): LayoutWidgetEntry => {
  const { widgetId, order, visible } = fieldsOf(value)
  return { widgetId: textOf(widgetId), order: toNumber(order), visible: visible !== false }
}

/** Reads a layout as it is stored: as JSON text, in a record that holds such a text, or as it is. */
export function parseLayoutConfig(stored: unknown): DashboardLayout {
  // There can be two layers of JSON: the stored text is a record, and its `widgetsConfig` is a
  // text again. Without that inner text the record itself is taken as the layout.
  const record = fieldsOf(typeof stored === 'string' ? parseJson(stored, '解析布局配置失败:') : stored)
  const text = textOf(record.widgetsConfig)
  const { main, aside } = fieldsOf(text ? parseJson(text, '解析 widgetsConfig 失败:') : record)
  // Each area falls back by itself, so a layout with just `main` gets the default aside. An empty
  // list is truthy and stays empty: an area that the user has cleared isn't filled again.
  const initial = defaultLayout()
  return {
    main: main ? listOf(main).map(entryOf) : initial.main,
    aside: aside ? listOf(aside).map(entryOf) : initial.aside,
  }
}

/**
 * Sorts a copy, as the entries may belong to shared state.
 */
export const inOrder = (entries: readonly LayoutWidgetEntry[]) => [...entries].sort((a, b) => a.order - b.order)

/** With one widget more, at the end. */
export const withWidget = (entries: readonly LayoutWidgetEntry[], entry: Omit<LayoutWidgetEntry, 'order'>) => [
  ...entries,
  { widgetId: entry.widgetId, order: Math.max(0, ...entries.map(({ order }) => order)) + 1, visible: entry.visible },
]

/**
 * Hidden widgets count in the total and in their areas; `visible` spans both areas.
 */
export function layoutSummary({ main, aside }: DashboardLayout) {
  const all = [...main, ...aside]
  return {
    total: all.length,
    main: main.length,
    aside: aside.length,
    visible: all.filter(({ visible }) => visible).length,
  }
}
