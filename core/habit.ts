import {
  addDays,
  type DateTime,
  type Day,
  dayNumber,
  mondayOf,
  toDateString,
  toDateTimeString,
  toTimeString,
} from './date'
import { day, id, oneOf, text, whole, within } from './fields'
import { limited, limitTexts, takes, usualTexts } from './limits'
import {
  cleaned,
  type Draft,
  fieldsOf,
  groupBy,
  type Id,
  idField,
  idOf,
  listOf,
  type Names,
  parseJson,
  percentOf,
  sameId,
  textOf,
  toNumber,
} from './value'

export interface Habit {
  id: Id
  /** What it is called, under two names. */
  title: string
  name: string
  description: string
  category: string
  /** A picture's address. */
  icon: string
  color: string
  /** A number of `habitFrequencies`. A day has one check-in, however often it is for. */
  frequency: number
  frequencyType: string
  frequencyValue: number
  startDate: Day
  endDate: Day
  /** The days to reach, under two names. */
  targetDays: number
  targetStreak: number
  /** All check-ins so far, under two names. */
  completedDays: number
  totalCheckIns: number
  currentStreak: number
  longestStreak: number
  checkedInToday: boolean
  /** The days with a check-in; the server tells those of the last year. */
  checkInDates: Day[]
  /** A number of `habitTriggers`, and its setting as JSON. */
  triggerType: number
  triggerConfig: string
  /** Both follow from the trigger. */
  reminderTime: string
  reminderEnabled: boolean
  status: string
  sortOrder: number
  createTime: DateTime
  updateTime: DateTime
}

export const habitFrequencies = ['每天1次', '每天2次', '每天3次', '每周1次', '每周2次', '每周3次'].map((text, i) => ({
  value: i + 1,
  text,
}))
export const habitCategories = [
  { value: 'health', text: '健康' },
  { value: 'study', text: '学习' },
  { value: 'work', text: '工作' },
  { value: 'exercise', text: '运动' },
  { value: 'reading', text: '阅读' },
  { value: 'other', text: '其他' },
]
export const habitTrigger = { time: 1, place: 2, task: 3, goal: 4 } as const
/** Only a time of day sets off a habit so far. */
export const habitTriggers = [
  { value: habitTrigger.time, text: '时间' },
  { value: habitTrigger.place, text: '位置（暂不支持）' },
  { value: habitTrigger.task, text: '任务完成（暂不支持）' },
  { value: habitTrigger.goal, text: '目标打卡（暂不支持）' },
]
export const habitColors = [
  '#8B5CF6',
  '#10B981',
  '#3B82F6',
  '#EC4899',
  '#F59E0B',
  '#EF4444',
  '#06B6D4',
  '#6366F1',
] as const

export const habitTexts = limitTexts('habit', {
  title: { ...usualTexts.title, name: '习惯名称' },
  description: { name: '描述', longest: 1000 },
})

export const habitFields = takes('habit', {
  title: limited(habitTexts.title).required,
  description: limited(habitTexts.description),
  category: oneOf('other', 'health', 'study', 'work', 'exercise', 'reading', 'life').named('分类'),
  icon: text(500).named('图标').chosen,
  color: text(20).named('颜色').chosen,
  frequency: within(1, 6).named('频率'),
  targetDays: within(1, 100_000).or(30).named('目标天数'),
  startDate: day.named('开始日期'),
  endDate: day.named('结束日期'),
  triggerType: within(1, 4).named('触发类型'),
  triggerConfig: text(500).named('触发设置').chosen.withIds,
  status: oneOf('active', 'paused', 'archived').named('状态'),
  sortOrder: whole,
})

export const habitNames: Names<BareHabit> = [
  ['title', 'name'],
  ['targetDays', 'targetStreak'],
]

export function normalizeHabit(value?: unknown): Habit {
  const record = fieldsOf(value)
  const title = textOf(record.title) || textOf(record.name)
  const targetDays = toNumber(record.targetDays ?? record.targetStreak ?? 30)
  const completedDays = toNumber(record.completedDays ?? record.totalCheckIns)
  return cleaned(record, {
    id: idOf(record.id),
    title,
    name: title,
    description: textOf(record.description),
    category: textOf(record.category) || 'other',
    icon: textOf(record.icon),
    color: textOf(record.color) || habitColors[0],
    frequency: toNumber(record.frequency) || 1,
    frequencyType: textOf(record.frequencyType) || 'daily',
    frequencyValue: toNumber(record.frequencyValue ?? 7),
    startDate: toDateString(record.startDate),
    endDate: toDateString(record.endDate),
    targetDays,
    targetStreak: targetDays,
    completedDays,
    totalCheckIns: completedDays,
    currentStreak: toNumber(record.currentStreak),
    longestStreak: toNumber(record.longestStreak),
    checkedInToday: Boolean(record.checkedInToday),
    checkInDates: listOf(record.checkInDates).map(toDateString).filter(Boolean),
    triggerType: toNumber(record.triggerType) || habitTrigger.time,
    triggerConfig: textOf(record.triggerConfig),
    reminderTime: toTimeString(record.reminderTime),
    reminderEnabled: Boolean(record.reminderEnabled),
    status: textOf(record.status) || 'active',
    sortOrder: toNumber(record.sortOrder),
    createTime: toDateTimeString(record.createTime),
    updateTime: toDateTimeString(record.updateTime),
  })
}

const figures = [
  'completedDays',
  'totalCheckIns',
  'currentStreak',
  'longestStreak',
  'checkedInToday',
  'checkInDates',
] as const
/** Without what follows from its check-ins: the server tells that too, but a tick doesn't bring the habit anew. */
export type BareHabit = Omit<Habit, (typeof figures)[number]>
export function bareHabit(value?: unknown): BareHabit {
  const habit: Partial<Habit> = normalizeHabit(value)
  for (const name of figures) delete habit[name]
  return habit as BareHabit
}

/** Fields that are left out take their defaults: an update passes the whole habit. */
export function buildHabitPayload(habit: Draft<Habit>) {
  const { title, description, category, icon, color, frequency, targetDays, status, sortOrder, ...clean } =
    normalizeHabit(habit)
  return {
    ...idField(habit),
    title: title.trim(),
    description: description.trim(),
    category,
    icon,
    color,
    frequency,
    targetDays,
    startDate: clean.startDate || null,
    endDate: clean.endDate || null,
    triggerType: clean.triggerType,
    triggerConfig: clean.triggerConfig,
    status,
    sortOrder,
  }
}

const checkInTexts = limitTexts('habitCheckIn', { remark: usualTexts.remark })

export const checkInFields = takes('habitCheckIn', {
  habitId: id.partOf('habit'),
  day: day.named('日期').required,
  remark: limited(checkInTexts.remark),
  mood: within(1, 7).or(null).named('心情'),
})

/** A day on which a habit was kept. A habit and a day have one. */
export interface HabitCheckIn {
  id: Id
  habitId: Id
  day: Day
  remark: string
  /** One of `habitMoods`; 0 where none was told. */
  mood: number
}
export function normalizeCheckIn(value?: unknown): HabitCheckIn {
  const record = fieldsOf(value)
  return cleaned(record, {
    id: idOf(record.id),
    habitId: idOf(record.habitId),
    day: toDateString(record.day),
    remark: textOf(record.remark),
    mood: toNumber(record.mood),
  })
}

export function buildCheckInPayload(checkIn: Draft<HabitCheckIn>) {
  const { habitId, day, remark, mood } = normalizeCheckIn(checkIn)
  return { ...idField(checkIn), habitId, day, remark, mood: mood || null }
}

/**
 * The days on which a habit was kept, the first one first. Until the server has heard of a tick, another device's tick of
 * the same day may stand beside it.
 */
export const keptDays = (habitId: Id, checkIns: readonly Pick<HabitCheckIn, 'habitId' | 'day'>[]) => {
  const days = checkIns.filter(checkIn => sameId(checkIn.habitId, habitId)).map(({ day }) => day)
  return [...new Set(days)].sort()
}

/** What a trigger is set to: `time`, `taskId` or `goalId`. */
export const triggerSetting = (config: string, name: string) => textOf(fieldsOf(parseJson(config))[name])

/** A habit that a time of day sets off reminds at that time. */
export function habitReminder({ triggerType, triggerConfig }: Pick<Habit, 'triggerType' | 'triggerConfig'>) {
  const time = triggerType === habitTrigger.time ? toTimeString(triggerSetting(triggerConfig, 'time'), true) : ''
  return { reminderTime: time || null, reminderEnabled: time !== '' }
}

const longestWalk = 365

/** How many check-ins a week asks for; 0 where each day asks for its own. */
export const ticksAWeek = (frequency: number) => Math.max(0, frequency - 3)

/** Whether the week already has all that a habit of some days a week asks for: it can still be ticked. */
export function isWeekDone(frequency: number, days: readonly Day[], today: Day) {
  const enough = ticksAWeek(frequency)
  const monday = mondayOf(today)
  return enough > 0 && days.filter(day => day >= monday && day <= today).length >= enough
}

/** Days in a row up to today, or Mondays, `step` days apart. A today that is still open breaks nothing. */
export function streakOn(today: Day, days: readonly Day[], step = 1) {
  const kept = new Set(days.map(dayNumber))
  const last = dayNumber(today)
  let before = 0
  while (before < longestWalk && kept.has(last - step * (1 + before))) before++
  return before + (kept.has(last) ? 1 : 0)
}

/** Of days in their order. */
export function longestStreak(days: readonly Day[], step = 1) {
  let [longest, run, last] = [0, 0, Number.NaN]
  for (const day of days.map(dayNumber)) {
    run = day - last === step ? run + 1 : 1
    longest = Math.max(longest, run)
    last = day
  }
  return longest
}

/** Of a habit that is for some days of each week the streaks count weeks: the Mondays of those with enough check-ins. */
function streaksOf(days: readonly Day[], today: Day, frequency: number) {
  const enough = ticksAWeek(frequency)
  if (!enough) return { currentStreak: streakOn(today, days), longestStreak: longestStreak(days) }
  const weeks = groupBy(days, mondayOf).flatMap(([monday, its]) => (its.length >= enough ? monday : []))
  return { currentStreak: streakOn(mondayOf(today), weeks, 7), longestStreak: longestStreak(weeks, 7) }
}
/** What its streaks count, and how many days that is. */
export const streakUnit = ({ frequency }: Pick<Habit, 'frequency'>) =>
  ticksAWeek(frequency) ? { name: '周', days: 7 } : { name: '天', days: 1 }

/** What the check-ins, in their order, say of a habit. */
export function checkInFigures(days: readonly Day[], today: Day, frequency: number) {
  const aYearAgo = addDays(today, -longestWalk)
  return {
    completedDays: days.length,
    checkInDates: days.filter(day => day >= aYearAgo),
    checkedInToday: days.includes(today),
    ...streaksOf(days, today, frequency),
  }
}

/** The habit as it stands today, by the days on which it was kept. */
export function habitOn<H extends BareHabit>(today: Day, habit: H, days: readonly Day[]): H & Habit {
  const figures = checkInFigures(days, today, habit.frequency)
  return { ...habit, ...figures, totalCheckIns: figures.completedDays, checkInDates: [...days] }
}

interface Spanned {
  status: string
  startDate: Day | null
  endDate: Day | null
}
/** Where a habit stands on a day, in a word. */
export function habitState({ status, startDate, endDate }: Spanned, day: Day) {
  if (status !== 'active') return status === 'paused' ? '已暂停' : '已归档'
  if (startDate && startDate > day) return '未开始'
  return endDate && endDate < day ? '已结束' : '进行中'
}
export const goesOn = (habit: Spanned, day: Day) => habitState(habit, day) === '进行中'

export const habitProgress = ({ completedDays, targetDays }: Pick<Habit, 'completedDays' | 'targetDays'>) =>
  Math.min(100, percentOf(completedDays, targetDays))

export function habitStats(habits: readonly Habit[], today: Day) {
  const count = (status: string) => habits.filter(habit => habit.status === status).length
  const going = habits.filter(habit => goesOn(habit, today))
  const active = going.length
  const completedToday = going.filter(({ checkedInToday }) => checkedInToday).length
  const isDone = (habit: Habit) => habit.checkedInToday || isWeekDone(habit.frequency, habit.checkInDates, today)
  return {
    total: habits.length,
    active,
    paused: count('paused'),
    archived: count('archived'),
    completedToday,
    openToday: going.filter(habit => !isDone(habit)).length,
    totalStreak: habits.reduce((sum, { currentStreak }) => sum + currentStreak, 0),
    completionRate: percentOf(going.filter(isDone).length, active),
  }
}
