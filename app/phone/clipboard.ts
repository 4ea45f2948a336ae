/** Browsers offer their clipboard on secure addresses only; elsewhere a selected text can still be copied. */
export async function copy(text: string) {
  try {
    if (navigator.clipboard) return await navigator.clipboard.writeText(text)
  } catch {} // refused: the other way may still be open
  const focused = document.activeElement
  const field = document.createElement('textarea')
  field.value = text
  field.readOnly = true // no keyboard comes up
  field.style.cssText = 'position: fixed; opacity: 0; font-size: 16px'
  document.body.append(field)
  field.select()
  const isCopied = document.execCommand('copy')
  field.remove()
  if (focused instanceof HTMLElement) focused.focus({ preventScroll: true })
  if (!isCopied) throw new Error('The text could not be copied')
}
