let last = { timeStamp: Number.NEGATIVE_INFINITY, clientX: 0, clientY: 0 }
/** The button that a row of quick taps began on. */
let first: Element | null = null

/** Whether it follows the last tap, at the same place. */
function isNext(event: MouseEvent) {
  const distance = Math.hypot(event.clientX - last.clientX, event.clientY - last.clientY)
  const isSoon = event.timeStamp - last.timeStamp < 400 && distance < 40
  last = event
  return isSoon
}

/**
 * Bound to a list in which a tap moves the rows, or to a button that says something else after it: the second one of a
 * double tap would hit whatever lies there by then.
 */
export const singleTaps: object = {
  onClickCapture(event: MouseEvent) {
    if (isNext(event)) event.stopPropagation()
  },
}

/** The same where quick taps count, on "−" say: all that hit the button they began on, and none what takes its place. */
export const steadyTaps: object = {
  onClickCapture(event: MouseEvent) {
    const hit = event.target instanceof Element ? event.target.closest('button') : null
    if (!isNext(event)) first = hit
    else if (hit !== first) event.stopPropagation()
  },
}
