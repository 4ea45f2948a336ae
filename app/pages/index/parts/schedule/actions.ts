import type { ScheduleItem } from '#core/agenda'
import { movedTo } from '#core/repeat'
import { today } from '@/marlo/helper/today'
import { writeAll } from '@/marlo/offline/write'
import { useExperienceStore } from '@/marlo/store/experience'
import { useScheduleStore } from '@/marlo/store/schedule'
import { useTodoStore } from '@/marlo/store/todo'
import { drawn } from '@/phone/drawn'
import { complain, dialog, toast } from '@/phone/feedback'

const notForCourses = '课程表不支持此操作'
const isCourse = (item: ScheduleItem) => item.sourceType === 'schedule'
const removeOne = ({ sourceType, id }: ScheduleItem) =>
  sourceType === 'schedule' ? useScheduleStore().deleteSchedule(id) : useTodoStore().deleteTask(id)

/** `ticks`: shows a tick before the list of thousands has taken it in, and the server. */
export async function toggle(item: ScheduleItem, ticks: Map<string, boolean>) {
  // An entry that still has its tick on the way ignores a second tap.
  if (ticks.has(item.key)) return
  ticks.set(item.key, !item.completed)
  await drawn()
  const isSaved = await useTodoStore().toggleTaskComplete(item.id)
  // Removed before the outcome is looked at: after a refusal the row falls back to what its record
  // says.
  ticks.delete(item.key)
  if (!isSaved) return complain('操作失败')
  const experience = useExperienceStore()
  // `item` is as it was before the tap, so a completed one has just been reopened and costs
  // points.
  await (item.completed ? experience.loseXP() : experience.earnXP())
}

export async function postpone({ id, quadrant }: ScheduleItem) {
  const task = useTodoStore().findTask(id)
  // A task that isn't found leaves `changes` undefined and ends in the same complaint as a failed
  // write.
  const changes = task && { ...movedTo({ ...task }, today.value), priority: quadrant }
  if (!changes || !(await useTodoStore().updateTask({ id, ...changes }))) return complain('顺延失败')
  await useExperienceStore().loseXP()
}

export async function remove(item: ScheduleItem) {
  if (!(await removeOne(item))) complain('删除失败')
  else if (isCourse(item)) toast('已从每一周的课表中删除，可在回收站恢复', { duration: 3000 })
  else toast('删除成功', { icon: 'success' })
}

/** A point for each task, until the day has brought all that it may. */
async function reward(tasks: ScheduleItem[]) {
  // One after another, stopping at the first point that isn't granted: with five tasks and two
  // points left, the third call is the last.
  for (const _task of tasks) if (!(await useExperienceStore().earnXP())) return
}

export async function completeAll(items: ScheduleItem[]) {
  const courses = items.filter(isCourse)
  const open = items.filter(item => !isCourse(item) && !item.completed)
  // With nothing open there is nothing to save, and a selection of courses alone still gets its
  // note.
  const isSaved = !open.length || (await useTodoStore().batchCompleteTasks(open.map(({ id }) => id)))
  if (!isSaved) return complain('批量完成失败')
  // last, or the news of each point would take its place; nobody waits for them
  void reward(open).then(() => courses.length && toast(`${notForCourses}(${courses.length}项)`))
}

/** Answers `false` when the user thinks better of it. */
export async function removeAll(items: ScheduleItem[]) {
  const courses = items.filter(isCourse).length
  const note = courses ? `其中 ${courses} 节课会从每一周的课表中删除，可在回收站恢复。` : ''
  const content = `确定要删除选中的 ${items.length} 项吗？${note}`
  // Only this way out answers `false`, which keeps the selection open.
  if (!(await dialog({ title: '确认删除', content, danger: true }))) return false
  const count = await writeAll(items, removeOne)
  // `count` is how many were deleted: 3 of 5 leaves 2 to report as failed.
  const left = items.length - count
  if (left) toast(count ? `删除成功(${count}项)，${left}项删除失败` : '删除失败')
  else toast(`删除成功(${count}项)`, { icon: 'success' })
}
