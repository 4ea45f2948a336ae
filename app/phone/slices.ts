/** So many milliseconds at once hold up nobody, on a slow phone either. */
const short = 25

/** Answers whether there is nothing left to do. */
function goOn<Item>(items: Iterator<Item>, work: (item: Item) => unknown) {
  const end = performance.now() + short
  for (let next = items.next(); !next.done; next = items.next()) {
    work(next.value)
    if (performance.now() > end) return false
  }
  return true
}

let last: Promise<unknown> = Promise.resolve()
/**
 * Works through thousands of things; taps and frames come in between. Of several long jobs the first is done first: a page
 * of many lists begins to show what it has.
 */
export async function inSlices<Item>(items: Iterable<Item>, work: (item: Item) => unknown) {
  const left = items[Symbol.iterator]()
  if (goOn(left, work)) return
  const done = last.then(async () => {
    do await new Promise(resolve => setTimeout(resolve))
    while (!goOn(left, work))
  })
  last = done.catch(() => {})
  await done
}
