/** What "更多功能" on the apps tab is divided into, in this order. */
export const tileGroups = ['记录', '统计', '协作', '工具', '商城'] as const

/**
 * The way to a feature that no other page opens. It stands in the feature's own folder, each in a file that exports it:
 * pages/focus/parts/apps-tab/timer.ts.
 */
export interface AppTile {
  name: string
  /** A picture's address, as `getFeatureIcon` gives it: all are drawn alike. */
  icon: string
  /** The feature's main page. */
  route: string
  group: (typeof tileGroups)[number]
}
