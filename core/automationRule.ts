// Automation rules: when something happens in the app, the server does something more.
import { type DateTime, toDateTimeString } from './date'
import { withOwnIds } from './merge'
import type { Draft, Fields, Id } from './value'
import { fieldsOf, idField, idOf, listOf, parseJson, textOf, toNumber } from './value'

export interface AutomationTrigger {
  id: string
  name: string
  icon: string
  description: string
  category: string
}

export interface ActionConfigField {
  key: string
  label: string
  type: 'text' | 'textarea' | 'select' | 'number' | 'tags' | 'goal'
  required: boolean
  /** What a new action starts with. */
  default: unknown
  /** Of a select. */
  options?: readonly string[]
}
export interface AutomationAction extends AutomationTrigger {
  configSchema: readonly ActionConfigField[]
}

export const automationTriggers: readonly AutomationTrigger[] = [
  { id: 'task_completed', name: '任务完成', icon: '✅', description: '当一个任务被标记为完成时', category: 'task' },
  { id: 'task_created', name: '任务创建', icon: '📝', description: '当创建新任务时', category: 'task' },
  { id: 'memo_created', name: '备忘录创建', icon: '📒', description: '当创建新备忘录时', category: 'memo' },
  { id: 'countdown_reached', name: '倒数日到达', icon: '🎯', description: '当倒数日到达时', category: 'countdown' },
  { id: 'goal_achieved', name: '目标达成', icon: '🏆', description: '当一个目标被达成时', category: 'goal' },
  { id: 'diary_created', name: '日记创建', icon: '📔', description: '当创建新日记时', category: 'diary' },
  { id: 'schedule_start', name: '课程开始', icon: '📅', description: '当课程即将开始时', category: 'schedule' },
]

/** These are set off by the app's own clock, as long as it is open. */
export const clockTriggers = ['countdown_reached', 'schedule_start'] as const

export const automationActions: readonly AutomationAction[] = [
  {
    id: 'show_notification',
    name: '发送通知',
    icon: '🔔',
    description: '发送系统通知',
    category: 'notification',
    configSchema: [{ key: 'message', label: '通知内容', type: 'text', required: true, default: '任务已完成' }],
  },
  {
    id: 'create_task',
    name: '创建任务',
    icon: '📋',
    description: '自动创建新任务',
    category: 'task',
    configSchema: [
      { key: 'title', label: '任务标题', type: 'text', required: true, default: '' },
      { key: 'description', label: '任务描述', type: 'textarea', required: false, default: '' },
      {
        key: 'priority',
        label: '优先级',
        type: 'select',
        required: false,
        default: 'medium',
        options: ['high', 'medium', 'low'],
      },
    ],
  },
  {
    id: 'create_memo',
    name: '创建备忘录',
    icon: '📝',
    description: '自动创建备忘录',
    category: 'memo',
    configSchema: [{ key: 'content', label: '备忘内容', type: 'textarea', required: true, default: '' }],
  },
  {
    id: 'update_goal',
    name: '更新目标',
    icon: '🎯',
    description: '更新目标进度',
    category: 'goal',
    configSchema: [
      { key: 'goalId', label: '目标', type: 'goal', required: true, default: '' },
      { key: 'progress', label: '进度增量', type: 'number', required: true, default: 10 },
    ],
  },
  {
    id: 'add_tag',
    name: '添加标签',
    icon: '🏷️',
    description: '为项目添加标签',
    category: 'tag',
    configSchema: [{ key: 'tags', label: '标签列表', type: 'tags', required: true, default: [] }],
  },
]

/** Only these can have tags; an action that gives some to anything else would never do so. */
const tagged = new Set(['task', 'memo', 'diary'])
export const canRunAfter = (action: string, trigger: string) => {
  const { category = '' } = automationTriggers.find(({ id }) => id === trigger) ?? {}
  return action !== 'add_tag' || !category || tagged.has(category)
}

export interface RuleAction {
  /** Tells it from the others of its rule. */
  id?: string
  type: string
  config: Fields
}
export interface AutomationRule {
  id: Id
  name: string
  description: string
  trigger: string
  triggerConfig: Fields
  actions: RuleAction[]
  conditions: Fields
  isEnabled: boolean
  /** When and how often the server ran it. */
  lastTriggered: DateTime
  triggerCount: number
  sortOrder: number
  createTime: DateTime
  updateTime: DateTime
  /** Texts that gave way to others unread. */
  replaced: unknown[]
}

const actionsOf = (value: unknown) => withOwnIds(listOf(value).map(actionOf))
function actionOf(value: unknown): RuleAction {
  const { id, type, config } = fieldsOf(value)
  return { id: textOf(id), type: textOf(type), config: fieldsOf(config) }
}

/** Parts of a rule travel as JSON texts; one that can't be read is lost, and the rule stays. */
export function parseRuleData(value?: unknown): AutomationRule {
  const record = fieldsOf(value)
  return {
    id: idOf(record.id),
    name: textOf(record.name),
    description: textOf(record.description),
    trigger: textOf(record.trigger),
    triggerConfig: fieldsOf(parseJson(record.triggerConfig, '解析触发器配置失败:')),
    actions: actionsOf(parseJson(record.actions, '解析动作列表失败:')),
    conditions: fieldsOf(parseJson(record.conditions, '解析条件失败:')),
    isEnabled: record.isEnabled !== false,
    lastTriggered: toDateTimeString(record.lastTriggered),
    triggerCount: toNumber(record.triggerCount),
    sortOrder: toNumber(record.sortOrder),
    createTime: toDateTimeString(record.createTime),
    updateTime: toDateTimeString(record.updateTime),
    replaced: listOf(record.replaced),
  }
}

const jsonOf = (value: unknown) => (value ? JSON.stringify(value) : null)

/** What a create sends; of a rule that is there already, what is given of it. */
export function formatRuleData(rule: Draft<AutomationRule>) {
  const whole = {
    name: textOf(rule.name),
    description: textOf(rule.description),
    trigger: textOf(rule.trigger),
    triggerConfig: jsonOf(rule.triggerConfig),
    actions: jsonOf(rule.actions && actionsOf(rule.actions)),
    conditions: jsonOf(rule.conditions),
    isEnabled: rule.isEnabled !== false,
    sortOrder: toNumber(rule.sortOrder),
  }
  const id = idField(rule)
  const given = Object.entries(whole).filter(([name]) => id.id === undefined || name in rule)
  return { ...id, ...(Object.fromEntries(given) as Partial<typeof whole>) }
}
