type TextField = HTMLInputElement | HTMLTextAreaElement
/** What is written to be kept: no search, no password. */
const isTextField = (target: EventTarget | null): target is TextField =>
  (target instanceof HTMLInputElement && !['search', 'password'].includes(target.type)) ||
  target instanceof HTMLTextAreaElement

/** Knows whether someone has written something into the fields of a popup. */
export function watchTyping() {
  const before = new Map<TextField, string>()
  return {
    /** A field that takes the focus still says what it said at first. */
    remember({ target }: FocusEvent) {
      if (isTextField(target) && !before.has(target)) before.set(target, target.value)
    },
    isTouched: () => [...before].some(([field, text]) => field.isConnected && field.value !== text),
  }
}
