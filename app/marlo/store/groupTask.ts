// Tasks of a family or a team. One's own stand in the todo store and are written there, without a network too. Others'
// never come into it: they would be on one's own schedule tab.
import { isOwn } from '#core/rights'
import { normalizeTask, type Task } from '#core/task'
import { type Id, isOk, isRecord, sameId } from '#core/value'
import { TaskApi } from '@/marlo/api/tallora/task'
import { useFamilyStore } from './family'
import { useTodoStore } from './todo'

/** What a group has to do: one's own that are marked with it, and the others'. */
export const groupTasks = (mark: 'familyId' | 'teamId', id: Id | undefined, others: readonly Task[]): Task[] => [
  ...useTodoStore().taskList.filter(task => sameId(task[mark], id)),
  ...others,
]

/** Without a network, as the device has it. */
export async function fetchOthersTask(id: Id) {
  const reply = await TaskApi.getTaskDetail(id, { silent: true, timeout: 10_000 })
  if (!reply) return useFamilyStore().findTask(id)
  return isOk(reply) && isRecord(reply.data) ? normalizeTask(reply.data) : undefined
}

/** Ticks a task, or says who is to do it: whoever belongs to its group may. Answers whether it is done. */
export async function changeGroupTask(task: Task, changes: { status: number } | { assigneeId: Id | null }) {
  const { id } = task
  if (isOwn(task)) return (await useTodoStore().updateTask({ id, ...changes })) !== null
  const how = { isKept: true, isUncovered: true, isAwaited: () => false }
  const reply = await ('status' in changes
    ? TaskApi.updateTaskStatus(id, changes.status, undefined, how)
    : TaskApi.updateTask({ id, ...changes }, how))
  return isOk(reply)
}
