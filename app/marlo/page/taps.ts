let last = { timeStamp: Number.NEGATIVE_INFINITY, clientX: 0, clientY: 0 }
/** The button that a row of quick taps began on. */
let first: Element | null = null

/** Whether it follows the last tap within so many milliseconds, at the same place. */
function isSoon(event: MouseEvent, time: number) {
  const distance = Math.hypot(event.clientX - last.clientX, event.clientY - last.clientY)
  return event.timeStamp - last.timeStamp < time && distance < 40
}

/**
 * Bound to a list in which a tap moves the rows: the second one of a double tap would hit whatever lies there by then.
 */
export const singleTaps: object = {
  onClickCapture(event: MouseEvent) {
    if (isSoon(event, 400)) event.stopPropagation()
    last = event
  },
}

/**
 * Bound to a button that says something else after a tap, and to those that take its place: for a second they take none.
 * Who taps "开始专注" again, since nothing seemed to happen, would end the session with 0 minutes.
 */
export const buttonTaps: object = {
  onClickCapture(event: MouseEvent) {
    if (isSoon(event, 1000)) event.stopPropagation()
    else last = event
  },
}

/** For a list in which quick taps count, on "−" say: all that hit the button they began on, and none what takes its place. */
export const steadyTaps: object = {
  onClickCapture(event: MouseEvent) {
    const hit = event.target instanceof Element ? event.target.closest('button') : null
    if (!isSoon(event, 400)) first = hit
    else if (hit !== first) event.stopPropagation()
    last = event
  },
}
