/**
 * The orders offered for the agenda; `as const` keeps each `value` a literal type.
 */
export const sorts = [
  { value: 'time', short: '时间', text: '按时间排序', note: '最近截止的优先显示' },
  { value: 'importance', short: '重要', text: '按重要程度排序', note: '按四象限重要性排序' },
  { value: 'free', short: '自由', text: '自由排序', note: '长按可拖拽调整顺序' },
] as const
