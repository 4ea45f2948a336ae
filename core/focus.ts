import { type DateTime, toDateTimeString } from './date'
import { id, oneOf, text, within } from './fields'
import { limited, limitTexts, takes, usualTexts } from './limits'
import { cleaned, type Draft, fieldsOf, type Id, idField, idOf, listOf, lookUp, textOf, toNumber } from './value'

export const focusStatus = { open: 0, running: 1, paused: 2, completed: 3, cancelled: 4 } as const

/** What the timer offers. */
export const focusModes = [
  { mode: 'pomodoro', icon: '🎯', caption: '专注', minutes: 25 },
  { mode: 'shortBreak', icon: '☕', caption: '短休息', minutes: 5 },
  { mode: 'longBreak', icon: '🌴', caption: '长休息', minutes: 15 },
] as const

const looks = {
  pomodoro: { icon: '🎯', name: '番茄专注' },
  shortBreak: { icon: '☕', name: '短休息' },
  longBreak: { icon: '🌴', name: '长休息' },
  custom: { icon: '⏱️', name: '自定义' },
}
export const focusLook = (mode: string) => lookUp(looks, mode) ?? { icon: '🎯', name: '专注' }

const isRest = (mode: string) => mode.endsWith('Break')
/** Nobody focuses in a rest: the same words for that, 继续专注 say. */
export const focusWords = (mode: string, words: string) => (isRest(mode) ? words.replace('专注', '休息') : words)

export const focusStatusLabel = (status: number) => ['未开始', '进行中', '已暂停', '已完成', '已取消'][status] ?? '未知'

/** So many pauses of a session are told apart: one more lengthens the last. */
export const mostBreaks = 200

interface FocusBreak {
  startTime: DateTime
  /** in minutes */
  duration: number
}

export interface FocusSession {
  id: Id
  taskId: Id | null
  taskTitle: string
  mode: string
  status: number
  /** in minutes, both */
  plannedDuration: number
  actualDuration: number
  startTime: DateTime
  endTime: DateTime
  /** The pauses; one that goes on has no length yet. */
  breaks: FocusBreak[]
  notes: string
  /** Since when it has been running, in milliseconds since the epoch; 0 while it doesn't. */
  runningSince: number
  /** Milliseconds that it ran before. */
  ranBefore: number
  createTime: DateTime
  createdAt: DateTime
  isActive: boolean
  isPaused: boolean
  isCompleted: boolean
  isCancelled: boolean
}

const focusTexts = limitTexts('focus', { notes: usualTexts.remark })

/** Only moves change the rest. */
export const focusFields = takes('focus', {
  /** Sessions outlive their task. */
  taskId: id.or(null).tiedTo('task'),
  taskTitle: text(200).named('事项标题').chosen,
  mode: oneOf('pomodoro', 'shortBreak', 'longBreak', 'custom').named('模式'),
  plannedDuration: within(1, 1440).or(25).named('计划时长'),
  notes: limited(focusTexts.notes),
})

export function normalizeFocus(value?: unknown): FocusSession {
  const record = fieldsOf(value)
  const status = toNumber(record.status)
  const createTime = toDateTimeString(record.createTime || record.createdAt)
  return cleaned(record, {
    id: idOf(record.id),
    taskId: idOf(record.taskId) || null,
    taskTitle: textOf(record.taskTitle),
    mode: textOf(record.mode) || 'pomodoro',
    status,
    plannedDuration: toNumber(record.plannedDuration ?? 25, 25),
    actualDuration: toNumber(record.actualDuration),
    startTime: toDateTimeString(record.startTime),
    endTime: toDateTimeString(record.endTime),
    breaks: listOf(record.breaks)
      .map(fieldsOf)
      .map(({ startTime, duration }) => ({
        startTime: toDateTimeString(startTime),
        duration: toNumber(duration),
      })),
    notes: textOf(record.notes),
    runningSince: toNumber(record.runningSince),
    ranBefore: toNumber(record.ranBefore),
    createTime,
    createdAt: createTime,
    isActive: status === focusStatus.running,
    isPaused: status === focusStatus.paused,
    isCompleted: status === focusStatus.completed,
    isCancelled: status === focusStatus.cancelled,
  })
}

/** How far a session is, and when it ran, isn't written but follows from `moveFocus`. */
export const buildFocusPayload = (session: Draft<FocusSession>) => ({
  ...idField(session),
  taskId: idOf(session.taskId) || null,
  taskTitle: textOf(session.taskTitle),
  mode: textOf(session.mode) || 'pomodoro',
  plannedDuration: toNumber(session.plannedDuration ?? 25, 25),
  notes: textOf(session.notes),
})

/** In a list: how long it took or, until it is over, how long it is to take. */
export const focusMinutes = ({ endTime, actualDuration, plannedDuration }: FocusSession) =>
  endTime ? actualDuration : actualDuration || plannedDuration

/** What the timer needs of a session, on the server and on the device. */
type Run = Pick<FocusSession, 'status' | 'plannedDuration' | 'breaks' | 'runningSince' | 'ranBefore'>

const minute = 60_000

/** Milliseconds that are left at a moment. */
export const focusLeft = ({ plannedDuration, runningSince, ranBefore }: Run, at: number) =>
  Math.max(0, plannedDuration * minute - ranBefore - (runningSince && Math.max(0, at - runningSince)))

/** When a session that runs is over, in milliseconds since the epoch. */
export const focusEndsAt = (session: Run) => session.runningSince + focusLeft(session, session.runningSince)

/** Milliseconds in which an open app tells its end by itself; after them the server does. */
export const focusGrace = 3000

/** What is told when a session is over. */
export function focusEnd({
  mode,
  taskTitle,
  plannedDuration,
}: Pick<FocusSession, 'mode' | 'taskTitle' | 'plannedDuration'>) {
  if (isRest(mode)) return { title: '休息结束', content: '可以开始下一次专注了' }
  return { title: '专注完成', content: taskTitle || `专注了 ${plannedDuration} 分钟，休息一下吧` }
}

/** From which states each move is possible. */
const moves = {
  start: [focusStatus.open],
  pause: [focusStatus.running],
  resume: [focusStatus.paused],
  complete: [focusStatus.running],
  cancel: [focusStatus.running, focusStatus.paused],
} satisfies Record<string, readonly number[]>
export type FocusMove = keyof typeof moves

/** What is told of a move in a rest; nothing where that is no other than in a focus session. */
export const toldOfRest = (mode: string, move: FocusMove) =>
  isRest(mode) ? { start: '休息开始', resume: '继续休息', complete: '休息结束', pause: '', cancel: '' }[move] : ''

export const canMove = ({ status }: Pick<Run, 'status'>, move: FocusMove) =>
  (moves[move] as readonly number[]).includes(status)

/**
 * What a move changes in a session. `clock` tells what the user's clock shows at a moment. A session that ran out while
 * the phone lay in a drawer was completed then, at its planned time, whatever is done to it later.
 */
export function moveFocus(session: Run, move: FocusMove, at: number, clock: (at: number) => DateTime) {
  const { running, paused, completed, cancelled } = focusStatus
  if (move === 'start') return { status: running, startTime: clock(at), runningSince: at }

  const isRunning = session.status === running
  const breaks = isRunning ? session.breaks : endBreak(session.breaks, clock(at))
  if (move === 'resume') return { status: running, runningSince: at, breaks }

  const left = focusLeft(session, at)
  const isOver = isRunning && left === 0
  const end = isOver ? focusEndsAt(session) : at
  const ran = { runningSince: 0, ranBefore: session.plannedDuration * minute - left }
  if (move === 'pause' && !isOver) {
    const next = breaks.length < mostBreaks ? [{ startTime: clock(end), duration: 0 }] : []
    return { ...ran, status: paused, breaks: [...breaks, ...next] }
  }
  return {
    ...ran,
    status: isOver || move === 'complete' ? completed : cancelled,
    endTime: clock(end),
    actualDuration: Math.round(ran.ranBefore / minute),
    breaks,
  }
}

/** One goes on at a time: what changes in another one when a session starts. */
export const endForNext = (session: Run, at: number, clock: (at: number) => DateTime) =>
  canMove(session, 'cancel') ? moveFocus(session, 'cancel', at, clock) : undefined

function endBreak(breaks: readonly FocusBreak[], now: DateTime) {
  const last = breaks.at(-1)
  if (!last) return [...breaks]
  const duration = Math.max(0, Math.round((Date.parse(`${now}Z`) - Date.parse(`${last.startTime}Z`)) / minute))
  return [...breaks.slice(0, -1), { ...last, duration }]
}
