/**
 * Does something with each of many, a few at a time: hundreds of calls at once hold up a slow phone, and the last of them
 * run out of time. Answers how many it was done with.
 */
export async function countDone<Item>(items: readonly Item[], task: (item: Item) => Promise<unknown>) {
  let count = 0
  for (let i = 0; i < items.length; i += 6) {
    const outcomes = await Promise.all(items.slice(i, i + 6).map(task))
    count += outcomes.filter(Boolean).length
  }
  return count
}
