// What somebody's own records show, beside what he sees by himself. All of it follows from them; no advice is made up.
import { correlationOf, correlationWords } from './chart-scatter'
import { addDays, type DateTime, type Day, daysBetween, toDateTimeString } from './date'
import {
  activities,
  type DayFigures,
  type DayRecords,
  dayMoods,
  daySums,
  habitCheckIns,
  tasksDone,
} from './day-figures'
import { goalProgress, remainingDays } from './goal'
import { streakOn } from './habit'
import { sumYuan, yuanText } from './money'
import { dayTitle } from './month'
import { compareTexts, fieldsOf, groupBy, type Id, idOf, percentOf, textOf, toNumber } from './value'

/** Days that are looked at, today among them. */
const span = 7
export const firstLookedAt = (today: Day) => addDays(today, 1 - span)
/** With one decimal, or as many as it takes to be more than nothing: twelve books a year are 0.03 a day. */
const rounded = (value: number) => (value < 0.1 ? Number(value.toPrecision(1)) : Math.round(value * 10) / 10)

export interface ProductivityAnalysis {
  startDate: Day
  endDate: Day
  totalTasks: number
  completedTasks: number
  dailyTrend: Record<Day, number>
  hourlyDistribution: Record<number, number>
  productivityLevels: { startHour: number; endHour: number; level: string; taskCount: number }[]
  peakTimeStart?: string
  peakTimeEnd?: string
  /** On an average day. */
  peakTaskCount?: number
  recommendations: string[]
}

/** Fewer say nothing about the best time. */
const enoughTasks = 5
const clock = (hour: number) => `${String(hour).padStart(2, '0')}:00:00`

/** Of the tasks that were done in the last seven days, and those still open that were due in them. */
export function productivityOf(tasks: readonly { completeTime: DateTime | null }[], today: Day): ProductivityAnalysis {
  const startDate = firstLookedAt(today)
  const times = tasks.flatMap(({ completeTime }) => completeTime || [])
  const hours = Array.from({ length: 24 }, () => 0)
  const days = Object.fromEntries(Array.from({ length: span }, (_, i) => [addDays(startDate, i), 0]))
  for (const time of times) {
    hours[Number(time.slice(11, 13))]!++
    days[time.slice(0, 10)]!++
  }

  const busy = hours.flatMap((count, hour) => (count ? hour : []))
  const shown = hours.map((count, hour) => [hour, count]).slice(busy[0], (busy.at(-1) ?? 0) + 1)
  const best = Math.max(...hours)
  const levels: ProductivityAnalysis['productivityLevels'] = []
  for (const [hour, taskCount] of hours.entries()) {
    if (!taskCount) continue
    const level = ['low', 'medium', 'high'][Math.ceil((3 * taskCount) / best) - 1]!
    const before = levels.at(-1)
    if (before?.endHour === hour && before.level === level) {
      before.endHour++
      before.taskCount += taskCount
    } else levels.push({ startHour: hour, endHour: hour + 1, level, taskCount })
  }

  const pairs = hours.slice(1).map((count, hour) => hours[hour]! + count)
  const most = Math.max(...pairs)
  const peak = pairs.indexOf(most)
  return {
    startDate,
    endDate: today,
    totalTasks: tasks.length,
    completedTasks: times.length,
    dailyTrend: times.length ? days : {},
    hourlyDistribution: times.length ? Object.fromEntries(shown) : {},
    productivityLevels: levels,
    ...(times.length >= enoughTasks && {
      peakTimeStart: clock(peak),
      peakTimeEnd: clock(peak + 2),
      peakTaskCount: rounded(most / span),
    }),
    recommendations: [],
  }
}

export interface SpendingAnomaly {
  anomalyDate: Day
  amount: number
  categoryName: string
  severity: string
  description: string
  /** Above what is usual. */
  deviationPercent: number
}
export interface HabitAnomaly {
  /** The habit's. */
  goalId: Id
  goalTitle: string
  anomalyType: string
  description: string
  severity: string
  streakBreakDays?: number
  /** The day of the last check-in. */
  lastMissedDate?: Day
}
export interface AnomalyReport {
  startDate: Day
  endDate: Day
  /** Before there are older records nobody can say that all is as usual. */
  isUsualKnown: boolean
  hasAnomalies: boolean
  totalAnomalies: number
  spendingAnomalies: SpendingAnomaly[]
  habitAnomalies: HabitAnomaly[]
  recommendations: string[]
}

/** So many days before the last seven tell what is usual. */
const usualDays = 90
export const firstUsualDay = (today: Day) => addDays(firstLookedAt(today), -usualDays)

/** Days on which a category cost far more than on its usual days with expenses: else each month's rent would be one. */
function unusualSpending(entries: DayRecords['entries'], today: Day): SpendingAnomaly[] {
  const first = firstLookedAt(today)
  return groupBy(entries, ({ category }) => category)
    .flatMap(([categoryName, group]) => {
      const days = [...daySums(group, 'expense')]
      const before = days.filter(([day]) => day < first).map(([, sum]) => sum)
      const usual = sumYuan(before) / before.length
      if (before.length < 3 || usual <= 0) return []
      return days
        .filter(([day, sum]) => day >= first && day <= today && sum >= 2 * usual)
        .map(([anomalyDate, amount]) => ({
          anomalyDate,
          amount,
          categoryName,
          severity: amount >= 3 * usual ? 'high' : 'medium',
          description: `平时有这类支出的一天约 ${yuanText(usual)}`,
          deviationPercent: Math.round((amount / usual - 1) * 100),
        }))
    })
    .sort((a, b) => compareTexts(b.anomalyDate, a.anomalyDate))
}

/** Three days in a row are a streak, a week of them is a long one. */
const [streak, longStreak] = [3, 7]

export interface LookedAt {
  entries: DayRecords['entries']
  /** Those that are to be kept every day. */
  habits: readonly { id: Id; title: string }[]
  checkIns: readonly { habitId: Id; day: Day }[]
}
/** Streaks that ended in the last seven days, and weren't taken up again. */
function brokenStreaks({ habits, checkIns }: LookedAt, today: Day): HabitAnomaly[] {
  const daysOf = new Map(groupBy(checkIns, ({ habitId }) => String(habitId)))
  return habits.flatMap(({ id, title }) => {
    const days = (daysOf.get(String(id)) ?? []).map(({ day }) => day).sort()
    const last = days.at(-1)
    const missed = last ? daysBetween(last, today) - 1 : 0
    const kept = last ? streakOn(last, days) : 0
    if (!last || missed < 1 || missed >= span || kept < streak) return []
    return {
      goalId: id,
      goalTitle: title,
      anomalyType: 'streak_break',
      description: `坚持 ${kept} 天后中断`,
      severity: kept >= longStreak ? 'high' : 'medium',
      streakBreakDays: missed,
      lastMissedDate: last,
    }
  })
}

export function anomaliesOf(found: LookedAt, today: Day): AnomalyReport {
  const spendingAnomalies = unusualSpending(found.entries, today)
  const habitAnomalies = brokenStreaks(found, today)
  const first = firstLookedAt(today)
  const days = [...found.entries.map(({ date }) => date), ...found.checkIns.map(({ day }) => day)]
  return withCounts({
    isUsualKnown: days.some(day => day < first),
    startDate: first,
    endDate: today,
    spendingAnomalies,
    habitAnomalies,
    recommendations: [],
  })
}
export function withCounts(report: Omit<AnomalyReport, 'hasAnomalies' | 'totalAnomalies'>): AnomalyReport {
  const totalAnomalies = report.spendingAnomalies.length + report.habitAnomalies.length
  return { ...report, hasAnomalies: totalAnomalies > 0, totalAnomalies }
}

export interface GoalPrediction {
  goalId: Id
  title: string
  targetValue: number
  currentValue: number
  currentProgress: number
  startDate: Day
  endDate: Day
  predictionStatus: string
  /** Unknown as long as nothing had to be done yet. */
  achievementProbability?: number
  estimatedCompletionDate?: Day
  daysRemaining: number
  dailyRequired: number
  actualDailyAverage: number
  progressDeviation: number
  willAchieveOnTime: boolean
  recommendation?: string
  trendDescription?: string
}

interface OpenGoal {
  id: Id
  title: string
  targetValue: number
  currentValue: number
  checkinRecords: readonly Day[]
  startDate: Day
  endDate: Day
}
/** Nobody looks further ahead. */
const farthest = 3650

/** How the pace so far compares with the one that is needed from now on. Today is over once it has its check-in. */
export function predictionOf(goal: OpenGoal, today: Day): GoalPrediction {
  const { id, title, targetValue, currentValue, startDate, endDate } = goal
  const isTodayOver = goal.checkinRecords.includes(today)
  const open = [startDate, addDays(today, Number(isTodayOver))].sort().at(-1)!
  const daysGone = daysBetween(startDate, open)
  const daysOpen = Math.max(0, daysBetween(open, endDate) + 1)
  const missing = Math.max(0, targetValue - currentValue)
  const average = daysGone ? currentValue / daysGone : 0
  const required = missing / Math.max(1, daysOpen)
  // of twelve books a year none has to be read by the second of January
  const isNew = startDate >= today || (!currentValue && (targetValue * daysGone) / (daysGone + daysOpen) < 1)
  const pace = isNew ? 100 : daysOpen ? Math.round((average / required) * 100) : 0
  const daysNeeded = average ? Math.ceil(missing / average) : Infinity
  const currentProgress = goalProgress(currentValue, targetValue)
  return {
    goalId: id,
    title,
    targetValue,
    currentValue,
    currentProgress,
    startDate,
    endDate,
    predictionStatus: pace >= 110 ? 'ahead' : pace >= 90 ? 'on_track' : pace >= 60 ? 'at_risk' : 'behind',
    ...(!isNew && { achievementProbability: Math.min(100, pace) }),
    ...(daysNeeded <= farthest && { estimatedCompletionDate: addDays(open, daysNeeded - 1) }),
    daysRemaining: remainingDays(goal, today), // as on the goal's own page
    dailyRequired: rounded(required),
    actualDailyAverage: rounded(average),
    progressDeviation: currentProgress - percentOf(daysGone, daysGone + daysOpen),
    willAchieveOnTime: pace >= 100,
  }
}

export const insightCategories = [
  { value: 'diary', text: '日记', icon: '📔' },
  { value: 'task', text: '任务', icon: '✓' },
  { value: 'habit', text: '习惯', icon: '🔄' },
  { value: 'general', text: '综合', icon: '💡' },
] as const
export type InsightCategory = (typeof insightCategories)[number]['value']
export const categoryOf = (value: string) =>
  insightCategories.find(category => category.value === value) ?? insightCategories[3]

/** Before the last seven days, to compare them with. */
const weeksBefore = 4
export const firstCompared = (today: Day) => addDays(firstLookedAt(today), -7 * weeksBefore)
/** Days with a record, before anything is said. */
const enoughDays = 14

/** An insight is kept, so it names its days: on the next one the last seven would be others. */
const daysUpTo = (first: Day, today: Day) => `${dayTitle(first)}至${dayTitle(today)}`
const lastDays = (today: Day) => daysUpTo(firstLookedAt(today), today)

/** What the last seven days came to, and an average one of so many weeks before them. */
function compare(figures: DayFigures, weeks: number, today: Day) {
  const first = firstLookedAt(today)
  const earliest = addDays(first, -7 * weeks)
  let [now, before] = [0, 0]
  for (const [day, figure] of figures)
    if (day >= first) now += figure
    else if (day >= earliest) before += figure
  return { now, before: before / weeks }
}
const howMuch = ({ now, before }: ReturnType<typeof compare>) =>
  now >= 1.2 * before ? '比之前多' : now <= 0.8 * before ? '比之前少' : '和之前差不多'

/** One text a category at most, of the records since `firstCompared`. */
export function insightsOf(records: DayRecords, today: Day) {
  if (activities(records, today).size < enoughDays) return []
  const { diaries, tasks, habits, entries } = records
  const counted = (
    category: InsightCategory,
    what: string,
    figures: DayFigures,
    did: string,
    say: (figure: number) => string,
  ) => {
    // whoever began to write it down two weeks ago did nothing less in the weeks before
    const began = [...figures.keys()].sort()[0] ?? today
    const weeks = Math.min(weeksBefore, Math.floor(daysBetween(began, firstLookedAt(today)) / 7))
    if (weeks < 1) return []
    const week = compare(figures, weeks, today)
    if (!week.now && !week.before) return [] // what he last paid for is longer ago
    const content = `${lastDays(today)}${did} ${say(week.now)}，之前${weeks}周平均每周 ${say(week.before)}。`
    return [{ category, title: `${what}${howMuch(week)}`, content }]
  }
  const moods = dayMoods(diaries)
  const done = tasksDone(tasks, today)
  const together = correlationOf([...moods].map(([day, mood]) => ({ x: mood, y: done.get(day) ?? 0 })))
  const daysWithEntry = new Map([...moods.keys()].map(day => [day, 1]))
  const mood = {
    category: 'general' as const,
    title: `心情好的日子，完成的任务更${(together ?? 0) > 0 ? '多' : '少'}`,
    content: `${daysUpTo(firstCompared(today), today)}，心情和完成的任务数是${correlationWords(together ?? 0).text}。`,
  }
  return [
    ...counted('diary', '写日记的天数', daysWithEntry, '写了', days => `${rounded(days)} 天`),
    ...counted('task', '完成的任务', done, '完成了', tasks => `${rounded(tasks)} 个任务`),
    ...counted('habit', '习惯打卡', habitCheckIns(habits), '打卡', times => `${rounded(times)} 次`),
    ...(Math.abs(together ?? 0) >= 0.4
      ? [mood]
      : counted('general', '支出', daySums(entries, 'expense'), '支出', yuanText)),
  ]
}

export interface Insight {
  id: Id
  category: string
  /** 0 unread, 1 read */
  status: number
  title: string
  content: string
  createTime: DateTime
}
export function normalizeInsight(value: unknown): Insight {
  const { id, category, status, title, content, createTime } = fieldsOf(value)
  const made = toDateTimeString(createTime)
  return {
    id: idOf(id),
    category: textOf(category),
    status: toNumber(status),
    title: textOf(title),
    content: textOf(content).replace('最近7天', lastDays(made.slice(0, 10))), // as they used to say
    createTime: made,
  }
}
