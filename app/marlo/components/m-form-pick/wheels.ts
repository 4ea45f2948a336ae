// Vant's wheels turn under a finger only. Bound to a picker, this lets them follow a mouse's wheel and the arrow keys.

function turn(target: EventTarget | null, by: number) {
  const column = target instanceof Element ? target.closest('.van-picker-column') : null
  const chosen = column?.querySelector('.van-picker-column__item--selected')
  const next = by > 0 ? chosen?.nextElementSibling : chosen?.previousElementSibling
  if (!(next instanceof HTMLElement)) return
  next.click()
  next.focus({ preventScroll: true })
}

/** A notch of a mouse is one step; a trackpad's many small moves add up to one. */
const notch = 40

export function mouseAndKeys() {
  let rolled = 0
  return {
    onWheel(event: WheelEvent) {
      rolled += event.deltaY
      if (Math.abs(rolled) < notch) return
      turn(event.target, rolled)
      rolled = 0
    },
    onKeydown(event: KeyboardEvent) {
      if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return
      event.preventDefault()
      turn(event.target, event.key === 'ArrowDown' ? 1 : -1)
    },
  }
}
