/** Sets variables for all that is drawn; without a value the style sheet's own counts again. */
export function styleRoot(variables: Readonly<Record<string, string>>) {
  if (typeof document === 'undefined') return
  for (const [name, value] of Object.entries(variables)) document.documentElement.style.setProperty(name, value)
}

/** Draws all texts so many times as large as the phone's own text size. */
export function scaleText(times: number) {
  if (typeof document === 'undefined') return
  styleRoot({ 'font-size': '', '--tl-font-size': '' })
  if (times === 1) return
  // measured: a percentage would leave out the text size of an iPhone, which comes by the style sheet
  const own = Number.parseFloat(getComputedStyle(document.documentElement).fontSize)
  const size = `${times * own}px`
  styleRoot({ 'font-size': size, '--tl-font-size': size })
}
