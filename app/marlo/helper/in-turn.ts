/** One call after another, whatever becomes of the one before. */
export function callsInTurn() {
  let last: Promise<unknown> = Promise.resolve()
  return <Result>(call: () => Promise<Result>) => {
    const next = last.then(call)
    last = next.catch(() => {})
    return next
  }
}
