import { shallowRef } from 'vue'
import type { Draft, Id } from '#core/value'

/** In place of a store for those who aren't signed in: a few records to try a page with, kept nowhere. */
export function sampleRecords<T extends { id: Id }>(samples: readonly T[], normalize: (value: unknown) => T) {
  const list = shallowRef(samples)
  const find = (id: unknown) => list.value.find(each => each.id === id)
  return {
    list,
    find,
    async create(record: Draft<T>) {
      const now = Date.now()
      const made = normalize({ ...record, id: `demo-${now}`, createTime: now })
      list.value = [made, ...list.value]
      return made
    },
    async update(record: Draft<T>) {
      list.value = list.value.map(each => (each.id === record.id ? normalize({ ...each, ...record }) : each))
      return find(record.id)
    },
    async remove(id: Id) {
      list.value = list.value.filter(each => each.id !== id)
      return true
    },
  }
}
