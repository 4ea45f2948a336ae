const greetings = [
  [6, '夜深了'],
  [9, '早上好'],
  [12, '上午好'],
  [14, '中午好'],
  [18, '下午好'],
  [22, '晚上好'],
] as const

/** By the hour of the day, 0 to 23. */
export const greetingAt = (hour: number) => greetings.find(([end]) => hour < end)?.[1] ?? '夜深了'
