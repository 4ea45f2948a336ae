// What a page reads of a long list: what belongs to its month, say, or to its whole.
import { computed, type Ref } from 'vue'
import { groupBy } from '#core/value'

const none: readonly never[] = []

/**
 * The records of a list under what they have in common. A group stays the same array until something changes in it, and so
 * does what follows from it (`once`).
 */
export function inGroups<Item, Key>(list: Readonly<Ref<readonly Item[]>>, keyOf: (item: Item) => Key) {
  const all = computed<ReadonlyMap<Key, readonly Item[]>>(before => {
    const groups = new Map<Key, readonly Item[]>(groupBy(list.value, keyOf))
    for (const [key, items] of groups) {
      const known = before?.get(key)
      if (known?.length === items.length && known.every((item, i) => item === items[i])) groups.set(key, known)
    }
    return groups
  })
  return { all, of: (key: Key): readonly Item[] => all.value.get(key) ?? none }
}

/** What follows from a group, or from a record, worked out once. */
export function once<Source extends object, Value>(work: (source: Source) => Value) {
  const known = new WeakMap<Source, { value: Value }>()
  return (source: Source) => {
    const { value } = known.get(source) ?? { value: work(source) }
    known.set(source, { value })
    return value
  }
}
