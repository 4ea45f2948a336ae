import type { ChartItem } from '#core/chart'

/** What pie and bar charts can be told alike. */
export interface CategoryProps {
  data?: { items?: readonly ChartItem[] }
  title?: string
  /** Below the title: of which time the amounts are, say. */
  subtitle?: string
  /** All amounts together, beside the title. */
  showTotal?: boolean
  showLegend?: boolean
  showStats?: boolean
  loading?: boolean
  loadingText?: string
  emptyText?: string
  emptyIcon?: string
  showExport?: boolean
  /** The amounts are yuan, and told to the fen. */
  money?: boolean
  /** Behind each amount: '%'. */
  unit?: string
}
export const usual = {
  data: () => ({}),
  title: '分类统计',
  subtitle: '',
  showTotal: true,
  showLegend: true,
  showStats: false,
  loading: false,
  loadingText: '加载中...',
  emptyText: '暂无数据',
  emptyIcon: '📊',
  showExport: true,
  money: false,
  unit: '',
}
