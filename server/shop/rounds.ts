// What the shop offers for some weeks, and then anew. Times are milliseconds.

/** The round in which the present moment lies: each is as long as the last one was, and follows on it. */
export function nextRound(at: number, [start, end]: [number, number]): [number, number] {
  const length = Math.max(end - start, 1)
  const passed = (Math.floor((at - end) / length) + 1) * length
  return [start + passed, end + passed]
}
