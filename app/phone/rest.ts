/** When the user last did something here. The start counts, too. */
let active = 0
let touched = 0
if (typeof document !== 'undefined')
  for (const event of ['pointerdown', 'input', 'scroll']) {
    const heard = () => {
      active = performance.now()
      if (event === 'pointerdown') touched++
    }
    document.addEventListener(event, heard, { capture: true, passive: true })
  }

const restedFor = () => performance.now() - active
/** Something moves under the user's thumb. */
export const isMoving = () => restedFor() < 150
/** How often he has touched the screen. */
export const touches = () => touched

/**
 * Waits a moment, and on until the user has done nothing for a while: the page that he opened is there by then. Who goes on
 * tapping is waited for as long as `patience` says, in milliseconds.
 */
export async function whenIdle(patience = Number.POSITIVE_INFINITY) {
  const end = performance.now() + patience
  for (let left = 1000; left > 0; left = Math.min(5000 - restedFor(), end - performance.now()))
    await new Promise(resolve => setTimeout(resolve, left))
}
