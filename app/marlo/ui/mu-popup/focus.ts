const stops = 'a[href], button:not(:disabled), input:not(:disabled), textarea:not(:disabled), [tabindex="0"]'
/** Of a wheel's many options only the chosen one is a stop; arrow keys turn the wheel. */
const passedOver = '.van-picker-column__item:not(.van-picker-column__item--selected)'

/** Tab goes round inside the popup that listens, instead of leaving it. */
export function keepFocusInside(event: KeyboardEvent) {
  if (!(event.currentTarget instanceof HTMLElement)) return
  const elements = [...event.currentTarget.querySelectorAll<HTMLElement>(stops)].filter(
    element => element.tabIndex >= 0 && element.getClientRects().length && !element.matches(passedOver),
  )
  const at = elements.findIndex(element => element.matches(':focus'))
  const next = event.shiftKey ? Math.max(at, 0) - 1 : at + 1
  elements.at(next % elements.length)?.focus()
  event.preventDefault()
}
