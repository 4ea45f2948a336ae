/*
 * Lets tasks be picked and then completed, moved or deleted together. The picked ids are kept
 * apart from the store, and the tasks are looked up from them each time either changes. Each
 * action asks the user first and then hands over to one shared routine, which writes the tasks,
 * clears the choice and tells how many failed.
 */
import { computed, ref, shallowRef } from 'vue'
import { taskStatus } from '#core/task'
import { dueOn, moveTargets } from '#core/task-due'
import type { Id } from '#core/value'
import { today } from '@/marlo/helper/today'
import { writeAll } from '@/marlo/offline/write'
import { useBusy } from '@/marlo/page/busy'
import { useDelete } from '@/marlo/page/delete'
import { useTodoStore } from '@/marlo/store/todo'
import { actionSheet, dialog, toast } from '@/phone/feedback'

/** Several tasks at once: those that were chosen, whether the list shows them now or not. */
export function useBatch() {
  const isOn = ref(false)
  // Shallow, so the set has to be replaced; adding to it in place would go unnoticed.
  const picked = shallowRef<ReadonlySet<unknown>>(new Set())
  // one that another device deleted is chosen no more, and a new one may have got its id meanwhile
  const tasks = computed(() => {
    // A task picked under its tempId is still found when its id is another by now.
    const isPicked = (task: { id: Id; tempId?: unknown }) => picked.value.has(task.id) || picked.value.has(task.tempId)
    return picked.value.size ? useTodoStore().taskList.filter(isPicked) : []
  })
  // The ids that the tasks bear now, which can differ from those in `picked`.
  const chosen = computed(() => new Set(tasks.value.map(({ id }) => id)))

  function start() {
    isOn.value = true
  }
  function end() {
    isOn.value = false
    picked.value = new Set()
  }
  function choose(ids: readonly Id[]) {
    picked.value = new Set(ids)
  }
  function flip(id: Id) {
    // Starting from `chosen` also drops picked ids that no longer have a task.
    const rest = [...chosen.value].filter(other => other !== id)
    choose(chosen.value.has(id) ? rest : [...rest, id])
  }

  async function run(what: string, change: (task: (typeof tasks.value)[number]) => Promise<unknown>) {
    // Held fast before writing, since `tasks` can shrink while deleted ones leave the list, and
    // the message needs the full count.
    const all = tasks.value
    // Of 5 tasks with 3 written, 2 are left and reported as failed.
    const left = all.length - (await writeAll(all, change))
    choose([])
    if (left) toast(`已${what} ${all.length - left} 项，${left} 项失败`, { duration: 2500 })
    else toast(`已${what}`, { icon: 'success' })
  }

  const [complete] = useBusy(async () => {
    const content = `确定要完成选中的 ${tasks.value.length} 个任务吗？`
    if (!(await dialog({ title: '确认完成', content }))) return
    await run('完成', task => useTodoStore().updateTaskStatus(task.id, taskStatus.done))
  })
  const [move] = useBusy(async () => {
    const target = moveTargets[await actionSheet(moveTargets.map(({ text }) => text))]
    // An answer that matches no target ends it before anything is written.
    if (!target) return
    const day = target.day(today.value)
    await run('移动', task => useTodoStore().updateTask({ id: task.id, ...dueOn(task, day) }))
  })
  const [remove] = useDelete({
    question: () => `确定要删除选中的 ${tasks.value.length} 个任务吗？`,
    async remove() {
      await run('删除', task => useTodoStore().deleteTask(task.id))
      end()
    },
  })
  return { isOn, chosen, tasks, start, end, flip, choose, complete, move, remove }
}
