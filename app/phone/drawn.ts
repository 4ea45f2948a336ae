/** Resolves when what has just changed is on the screen; soon, where nothing is drawn. */
export const drawn = () =>
  new Promise<void>(resolve => {
    if (!globalThis.requestAnimationFrame) return resolve()
    requestAnimationFrame(() => setTimeout(resolve))
    setTimeout(resolve, 100)
  })
