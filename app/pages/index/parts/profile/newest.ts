/** Asks as often as it is called, but only the newest question gets an answer: an older one would tell old things. */
export function newest<Answer>(ask: () => Promise<Answer>) {
  let latest = 0
  return async () => {
    const turn = ++latest
    const answer = await ask()
    return turn === latest ? answer : undefined
  }
}
