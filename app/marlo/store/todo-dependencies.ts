/*
 * Loads, adds and removes links between tasks through the API and keeps the last fetched rows in
 * `dependencies`. That list is replaced, not changed in place, because a shallow ref doesn't
 * notice changes inside it. The queries for blocking and dependent tasks leave it untouched.
 */
import { shallowRef } from 'vue'
import { type Fields, fieldsOf, type Id, isOk, sameId } from '#core/value'
import { TaskDependencyApi } from '@/marlo/api/tallora/taskDependency'
import { recordFrom, rowsFrom } from './answers'

/** Which tasks wait for which. */
export function taskDependencies() {
  const dependencies = shallowRef<Fields[]>([])

  async function fetchDependencies(taskId: Id) {
    const rows = await rowsFrom(TaskDependencyApi.getDependencies(taskId))
    if (rows) dependencies.value = rows.map(fieldsOf)
    // When no rows arrive the caller gets an empty list, while the earlier rows stay in
    // `dependencies`.
    return rows ? dependencies.value : []
  }
  async function createDependency(record: Fields) {
    const made = await recordFrom(TaskDependencyApi.createDependency(record))
    if (made) dependencies.value = [...dependencies.value, made]
    return made
  }
  async function deleteDependency(id: Id) {
    const known = dependencies.value.find(each => sameId(each.id, id))
    // The API deletes by the pair of tasks, so the row must be held here first; an unknown id
    // answers false without a request.
    if (!known || !isOk(await TaskDependencyApi.deleteDependency(known.taskId, known.dependsOnTaskId))) return false
    dependencies.value = dependencies.value.filter(each => each !== known)
    return true
  }
  const getBlockingTasks = async (taskId: Id) => (await rowsFrom(TaskDependencyApi.getBlockingTasks(taskId))) ?? []
  const getDependentTasks = async (taskId: Id) => (await rowsFrom(TaskDependencyApi.getDependentTasks(taskId))) ?? []

  return { dependencies, fetchDependencies, createDependency, deleteDependency, getBlockingTasks, getDependentTasks }
}
