// How each kind of record is written: the same call whether it goes out at once or waited in the queue.
import type { Change, DataType, QueuedChange } from '#core/change'
import { isStatusOnly } from '#core/change'
import type { Envelope, Fields, Id } from '#core/value'
import type { CallOptions } from '@/marlo/request'

type Reply = Promise<Envelope | false>
interface Writer {
  create: (data: Fields, options: CallOptions) => Reply
  update: (data: Fields, options: CallOptions) => Reply
  delete: (id: Id, options: CallOptions) => Reply
}

/** The order in which kinds are replayed, and the calls of each; loaded when first needed. */
const writers: Partial<Record<DataType, () => Promise<Writer>>> = {
  task: async () => {
    const { TaskApi } = await import('@/marlo/api/tallora/task')
    return {
      create: TaskApi.createTask,
      update: (data, options) =>
        isStatusOnly(data)
          ? TaskApi.updateTaskStatus(data.id, data.status, options)
          : TaskApi.updateTask(data, options),
      delete: TaskApi.deleteTask,
    }
  },
  schedule: async () => {
    const { ScheduleApi } = await import('@/marlo/api/tallora/schedule')
    return {
      create: ScheduleApi.createSchedule,
      update: ScheduleApi.updateSchedule,
      delete: ScheduleApi.deleteSchedule,
    }
  },
  memo: async () => {
    const { MemoApi } = await import('@/marlo/api/tallora/memo')
    return { create: MemoApi.createMemo, update: MemoApi.updateMemo, delete: MemoApi.deleteMemo }
  },
  goal: async () => {
    const { GoalApi } = await import('@/marlo/api/tallora/goal')
    return {
      create: GoalApi.createGoal,
      update: (data, options) =>
        data.checkIn ? GoalApi.checkIn(data.id, data.remark ?? '', options) : GoalApi.updateGoal(data, options),
      delete: GoalApi.deleteGoal,
    }
  },
  countdown: async () => {
    const { CountdownApi } = await import('@/marlo/api/tallora/countdown')
    return {
      create: CountdownApi.createCountdown,
      update: CountdownApi.updateCountdown,
      delete: CountdownApi.deleteCountdown,
    }
  },
  account: async () => {
    const { AccountApi } = await import('@/marlo/api/tallora/account')
    return { create: AccountApi.createAccount, update: AccountApi.updateAccount, delete: AccountApi.deleteAccount }
  },
  diary: async () => {
    const { DiaryApi } = await import('@/marlo/api/tallora/diary')
    return { create: DiaryApi.createDiary, update: DiaryApi.updateDiary, delete: DiaryApi.deleteDiary }
  },
  period: async () => {
    const { PeriodApi } = await import('@/marlo/api/tallora/period')
    return { create: PeriodApi.recordPeriod, update: PeriodApi.updatePeriod, delete: PeriodApi.deletePeriod }
  },
}

const order = Object.keys(writers)
const isKnownKind = (dataType: DataType) => dataType in writers
/** Lower goes first; kinds that aren't known go last. */
export const rankOf = (dataType: DataType) => (isKnownKind(dataType) ? order.indexOf(dataType) : order.length)

/** Sends a change that has waited: quietly, as its writer's, and dated by when it was made. */
export function executeChange(change: Change & Pick<QueuedChange, 'id' | 'timestamp' | 'userId'>) {
  const { id: changeId, timestamp: madeAt, userId: owner } = change
  return sendChange(change, { changeId, madeAt, owner, isKept: true, silent: true, timeout: 10_000 })
}

/** Sends one change. The caller decides by the answer; a network that says nothing answers `false`. */
export async function sendChange({ dataType, operation, data }: Change, options: CallOptions): Reply {
  const load = writers[dataType]
  if (!load) return { code: -1, msg: `暂不支持的数据类型: ${dataType}`, data: null }
  const writer = await load()
  if (operation === 'delete') return writer.delete(data.id as Id, options)
  if (operation === 'create' || operation === 'update') return writer[operation](data, options)
  return { code: -1, msg: `不支持的操作类型: ${operation}`, data: null }
}
