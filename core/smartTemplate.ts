// Templates of which records are made again and again. Their texts hold {{变量}}, for which each application gives values.
import {
  addDays,
  addMinutes,
  type DateTime,
  type Day,
  daysBetween,
  mondayOf,
  type Time,
  toDateTimeString,
  weekdayOf,
} from './date'
import { limitTexts } from './limits'
import { isOwn } from './rights'
import {
  cleaned,
  compareTexts,
  type Draft,
  type Fields,
  fieldsOf,
  finder,
  type Id,
  idField,
  idOf,
  isRecord,
  listOf,
  lookUp,
  parseJson,
  textOf,
  toInteger,
  toNumber,
} from './value'

export interface SmartTemplate {
  id: Id
  name: string
  description: string
  /** One of `templateTypes`, and of `templateCategories`; a newer app may know more. */
  templateType: string
  category: string
  /** JSON: what the record is made of. */
  templateData: string
  /** JSON: defaults by the names of the variables, or the names alone. */
  variables: string
  isPublic: boolean
  isSystem: boolean
  icon: string
  tags: string[]
  usageCount: number
  /** The mean of all ratings, under two names. */
  rating: number
  averageRating: number
  ratingCount: number
  /** The user's own; 0 until he rates. */
  userRating: number
  createTime: DateTime
}

/** What can be made, and of which kind the record is. */
export const templateTypes = [
  { value: 'TASK', text: '任务', icon: '📋', kind: 'task' },
  { value: 'GOAL', text: '目标', icon: '🎯', kind: 'goal' },
  { value: 'DIARY', text: '日记', icon: '📔', kind: 'diary' },
  { value: 'SCHEDULE', text: '日程', icon: '📅', kind: 'schedule' },
  { value: 'MEMO', text: '备忘', icon: '📝', kind: 'memo' },
] as const
export type TemplateType = (typeof templateTypes)[number]['value']

export const templateCategories = [
  { value: 'DAILY', text: '日常' },
  { value: 'WEEKLY', text: '每周' },
  { value: 'PROJECT', text: '项目' },
  { value: 'HEALTH', text: '健康' },
  { value: 'FINANCE', text: '财务' },
  { value: 'EDUCATION', text: '教育' },
  { value: 'WORK', text: '工作' },
  { value: 'PERSONAL', text: '个人' },
] as const

const textIn = (options: readonly { value: string; text: string }[], value: string) =>
  options.find(option => option.value === value)?.text ?? value
export const typeText = (type: string) => textIn(templateTypes, type)
export const categoryText = (category: string) => textIn(templateCategories, category)

export const templateTexts = limitTexts('smartTemplate', {
  name: { name: '模板名称', longest: 100 },
  description: { name: '模板描述', longest: 500 },
  templateData: { name: '模板内容', longest: 20_000 },
  variables: { name: '变量', longest: 10_000 },
})
/** Of what is given for one variable. */
export const longestValue = 2000

const jsonText = (value: unknown) => (value && typeof value === 'object' ? JSON.stringify(value) : textOf(value))

export function normalizeSmartTemplate(value?: unknown): SmartTemplate {
  const record = fieldsOf(value)
  const rating = toNumber(record.averageRating ?? record.rating)
  return cleaned(record, {
    id: idOf(record.id),
    name: textOf(record.name),
    description: textOf(record.description),
    templateType: textOf(record.templateType) || 'TASK',
    category: textOf(record.category) || 'DAILY',
    templateData: jsonText(record.templateData),
    variables: jsonText(record.variables),
    isPublic: Boolean(record.isPublic),
    isSystem: Boolean(record.isSystem),
    icon: textOf(record.icon),
    tags: listOf(record.tags).map(textOf),
    usageCount: toNumber(record.usageCount),
    rating,
    averageRating: rating,
    ratingCount: toNumber(record.ratingCount),
    userRating: toNumber(record.userRating),
    createTime: toDateTimeString(record.createTime),
  })
}

export function buildSmartTemplatePayload(template: Draft<SmartTemplate>) {
  const { name, description, templateType, category, templateData, variables, isPublic, icon } =
    normalizeSmartTemplate(template)
  return {
    ...idField(template),
    name: name.trim(),
    description,
    templateType,
    category,
    templateData,
    variables: variables || '{}',
    isPublic,
    icon,
  }
}

/** A picture only where it comes with the app: whoever made the template could have any other address fetched. */
export function templateSign({ icon, name }: Pick<SmartTemplate, 'icon' | 'name'>) {
  if (/^\/static\/[\w/-]+\.(svg|png)$/.test(icon)) return { picture: icon, text: '' }
  const isEmoji = /^\p{Extended_Pictographic}[^\p{L}\s]{0,10}$/u.test(icon)
  return { picture: '', text: isEmoji ? icon : ([...name.trim()][0] ?? '模').toUpperCase() }
}

export const contentOf = ({ templateData }: Pick<SmartTemplate, 'templateData'>): Fields =>
  fieldsOf(parseJson(templateData))

/** A variable's name holds no braces. */
const placeholder = /\{\{([^{}]+)\}\}/g

/** The variables in the texts of a content, each once. */
export function variablesIn(content: Fields): string[] {
  const texts = Object.values(content).filter(value => typeof value === 'string')
  const names = texts.flatMap(text => [...text.matchAll(placeholder)].map(([, name = '']) => name.trim()))
  return [...new Set(names)].filter(Boolean)
}
/** Longer than any record takes: it will be refused, and the rest needn't be put in. */
const farTooLong = 100_000
/** In one go: what is put in may itself look like a variable. One without a value becomes nothing. */
function fillIn(text: string, values: Readonly<Record<string, string>>) {
  let length = 0
  return text.replace(placeholder, (whole, name: string) => {
    if (!name.trim()) return whole
    const value = lookUp(values, name.trim()) ?? ''
    length += value.length
    return length > farTooLong ? '' : value
  })
}

/** The defaults of all variables by their names: those that the template tells, and those that only its texts hold. */
export function variablesOf(template: Pick<SmartTemplate, 'templateData' | 'variables'>) {
  const told = parseJson(template.variables)
  const named = isRecord(told) ? Object.entries(told) : listOf(told).map(name => [textOf(name), ''] as const)
  const found = variablesIn(contentOf(template)).map(name => [name, ''] as const)
  const defaults = new Map<string, string>()
  for (const [name, value] of [...named, ...found])
    if (name.trim() && !defaults.get(name.trim())) defaults.set(name.trim(), textOf(value))
  return defaults
}

/** A week belongs to the year of its Thursday: so week 1 is the one that holds 4 January. */
const thursdayOf = (day: Day) => addDays(mondayOf(day), 3)
function weekOf(day: Day) {
  const thursday = thursdayOf(day)
  return Math.floor(daysBetween(`${thursday.slice(0, 4)}-01-01`, thursday) / 7) + 1
}

interface KnownVariable {
  label: string
  about: string
  isNumber?: boolean
  /** What stands there unless somebody says otherwise; such a variable needs no answer. */
  usual?: (now: DateTime) => string
}
const knownVariables: Record<string, KnownVariable> = {
  date: { label: '日期', about: '当前日期', usual: now => now.slice(0, 10) },
  time: { label: '时间', about: '当前时间', usual: now => now.slice(11, 16) },
  datetime: { label: '日期时间', about: '日期时间', usual: now => now.slice(0, 16).replace('T', ' ') },
  week: { label: '周', about: '本周', usual: now => `第${weekOf(now.slice(0, 10))}周` },
  month: { label: '月份', about: '本月', usual: now => now.slice(0, 7) },
  year: { label: '年份', about: '本年', usual: now => now.slice(0, 4) },
  quarter: { label: '季度', about: '本季度', usual: now => `Q${Math.ceil(Number(now.slice(5, 7)) / 3)}` },
  name: { label: '名称', about: '您的姓名', usual: () => '' },
  nickname: { label: '昵称', about: '您的昵称', usual: () => '' },
  email: { label: '邮箱', about: '您的邮箱' },
  title: { label: '标题', about: '标题' },
  description: { label: '描述', about: '描述' },
  notes: { label: '备注', about: '备注' },
  count: { label: '数量', about: '数量', isNumber: true },
  number: { label: '数字', about: '数字', isNumber: true },
  location: { label: '地点', about: '地点' },
  city: { label: '城市', about: '城市' },
}

/** Beside the number of a week: the first days of January may belong to the last week of the year before. */
const yearOfWeek: KnownVariable = {
  label: '年份',
  about: '本周所在的年份',
  usual: now => thursdayOf(now.slice(0, 10)).slice(0, 4),
}

/** What is asked for before a template is applied. */
export interface TemplateQuestion {
  name: string
  label: string
  about: string
  isNumber: boolean
  /** Its answer may have several lines: it stands in no title. */
  isLong: boolean
  isRequired: boolean
  /** Counts where nothing is written. */
  usual: string
}
export const questionsOf = (
  template: Pick<SmartTemplate, 'templateData' | 'variables'>,
  now: DateTime,
): TemplateQuestion[] => {
  const variables = variablesOf(template)
  const known = variables.has('week') ? { ...knownVariables, year: yearOfWeek } : knownVariables
  const { title, location } = contentOf(template)
  const inOneLine = variablesIn({ title, location })
  return [...variables].map(([name, told]) => {
    const {
      label,
      about,
      isNumber = false,
      usual,
    }: KnownVariable = lookUp(known, name) ?? {
      label: name,
      about: '自定义变量',
    }
    const isLong = !isNumber && !usual && !inOneLine.includes(name)
    return { name, label, about, isNumber, isLong, isRequired: !usual, usual: told || (usual?.(now) ?? '') }
  })
}

const usualCount = 30
/** A goal's days are counted on the calendar, which has an end. */
const mostCheckIns = 999_999
/** The check-ins that a goal wants. */
export const targetOf = (count: unknown) => Math.min(mostCheckIns, Math.max(1, toInteger(count) || usualCount))

/** When a lesson is, each week. */
export interface LessonTime {
  weekDay: number | null
  startTime: Time | null
}
type Making = (say: (field: string) => string, content: Fields, now: DateTime, lesson?: LessonTime) => Fields
/** Of which fields each kind is made: texts of the template with its variables filled in, and what follows from today. */
const making: Record<TemplateType, Making> = {
  TASK: (say, { priority }) => ({
    title: say('title'),
    description: say('description'),
    priority: toInteger(priority) || 1,
  }),
  GOAL(say, { targetCount }, now) {
    const [targetValue, startDate] = [targetOf(targetCount), now.slice(0, 10)]
    // a day for each check-in; no goal ends on the day on which it begins
    const endDate = addDays(startDate, Math.max(1, targetValue - 1))
    return { title: say('title'), description: say('description'), targetValue, startDate, endDate }
  },
  DIARY: (say, _content, now) => ({ content: say('content'), diaryDate: now.slice(0, 10) }),
  SCHEDULE(say, _content, now, lesson) {
    // an app from before it was asked for tells no time: then the next full hour
    const nextHour = `${String(Math.min(22, Number(now.slice(11, 13)) + 1)).padStart(2, '0')}:00:00`
    const startTime = lesson?.startTime ?? nextHour
    return {
      courseName: say('title'),
      classroom: say('location'),
      remark: say('description'),
      weekDay: lesson?.weekDay ?? weekdayOf(now.slice(0, 10)),
      startTime,
      endTime: startTime < '23' ? addMinutes(startTime, 60).slice(11, 19) : '23:59:00',
    }
  },
  MEMO: say => ({ title: say('title'), content: say('content') }),
}

/** What a template makes at this moment. Where its title comes to nothing, its own name takes the place. */
export function recordFrom(
  template: Pick<SmartTemplate, 'name' | 'templateData'> & { templateType: TemplateType },
  values: Readonly<Record<string, string>>,
  now: DateTime,
  lesson?: LessonTime,
): Fields {
  const content = contentOf(template)
  const say = (field: string) => {
    const text = fillIn(textOf(content[field]), values)
    return field === 'title' && !text.trim() ? template.name : text
  }
  return making[template.templateType](say, content, now, lesson)
}

export const templateOrders = [
  { value: 'createTime', text: '创建时间' },
  { value: 'usageCount', text: '使用次数' },
  { value: 'rating', text: '评分' },
  { value: 'name', text: '名称' },
] as const
export type TemplateOrder = (typeof templateOrders)[number]['value']

const byName = new Intl.Collator('zh-CN')
const orders: Record<TemplateOrder, (a: SmartTemplate, b: SmartTemplate) => number> = {
  createTime: (a, b) => compareTexts(b.createTime, a.createTime),
  usageCount: (a, b) => b.usageCount - a.usageCount,
  rating: (a, b) => b.rating - a.rating,
  name: (a, b) => byName.compare(a.name, b.name),
}

interface TemplateSearch {
  /** 'all', or one of them. */
  category?: string
  type?: string
  keyword?: string
  sortBy?: TemplateOrder
  /** Finds the keyword in tags, too. */
  withTags?: boolean
}
export function findTemplates(
  templates: readonly SmartTemplate[],
  { category = 'all', type = 'all', keyword = '', sortBy = 'createTime', withTags = false }: TemplateSearch,
) {
  const isFound = finder(keyword)
  return templates
    .filter(template => category === 'all' || template.category === category)
    .filter(template => type === 'all' || template.templateType === type)
    .filter(({ name, description, tags }) => isFound(name, description, ...(withTags ? tags : [])))
    .sort(orders[sortBy])
}

export const templateStats = (templates: readonly SmartTemplate[]) => {
  const mine = templates.filter(isOwn).length
  const system = templates.filter(({ isSystem }) => isSystem).length
  return { total: templates.length, system, userCreated: mine, community: templates.length - system - mine }
}
