type TextField = HTMLInputElement | HTMLTextAreaElement
/** What is written to be kept: no search, no password. */
const fields = 'input:not([type=search], [type=password]), textarea'

/** Knows whether someone has written something into the fields of a popup. */
export function watchTyping() {
  const before = new Map<TextField, string>()
  return {
    /** The popup itself takes the focus first: then its fields still say what they said at the opening. */
    remember({ currentTarget }: FocusEvent) {
      for (const field of (currentTarget as Element).querySelectorAll<TextField>(fields))
        if (!before.has(field)) before.set(field, field.value)
    },
    /** What was written so far has been sent: whatever became of it, nobody gives it up by closing. */
    rest() {
      for (const field of before.keys()) before.set(field, field.value)
    },
    isTouched: () => [...before].some(([field, text]) => field.isConnected && field.value !== text),
  }
}
