/** What a guide can choose for its user. Records know a module by its code. */
export const featureModules = [
  { code: 'todo', name: '任务', icon: '✅', color: '#dbeafe', description: '管理待办事项和任务列表' },
  { code: 'memo', name: '备忘录', icon: '📝', color: '#ede9fe', description: '记录想法、灵感和清单' },
  { code: 'goal', name: '目标', icon: '🎯', color: '#dcfce7', description: '设定并追踪长期目标' },
  { code: 'diary', name: '日记', icon: '📔', color: '#cffafe', description: '记录生活点滴和心情' },
  { code: 'countdown', name: '纪念日', icon: '🎂', color: '#fce7f3', description: '记录重要日期和倒计时' },
  { code: 'schedule', name: '课程表', icon: '📅', color: '#fef3c7', description: '管理每周课程和固定安排' },
  { code: 'account', name: '记账', icon: '💰', color: '#fee2e2', description: '记录收入和支出' },
  { code: 'period', name: '生理期', icon: '🌸', color: '#fdf2f8', description: '记录生理周期和健康数据' },
] as const

export type ModuleCode = (typeof featureModules)[number]['code']
const moduleCodes = featureModules.map(({ code }) => code)

/** As cards to choose from. */
export const moduleChoices = featureModules.map(({ code, name, icon, color, description }) => ({
  value: code as string,
  text: name,
  icon,
  note: description,
  tint: color,
}))

/** How many of the modules these codes name; a record may hold others. */
export const countModules = (codes: readonly string[]) => moduleCodes.filter(code => codes.includes(code)).length
