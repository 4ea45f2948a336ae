let last = { timeStamp: Number.NEGATIVE_INFINITY, clientX: 0, clientY: 0 }

/**
 * Bound to a list in which a tap moves the rows, or to a button that says something else after it: the second one of a
 * double tap would hit whatever lies there by then.
 */
export const singleTaps: object = {
  onClickCapture(event: MouseEvent) {
    const distance = Math.hypot(event.clientX - last.clientX, event.clientY - last.clientY)
    if (event.timeStamp - last.timeStamp < 400 && distance < 40) event.stopPropagation()
    last = event
  },
}
