/** Sets variables for all that is drawn; without a value the style sheet's own counts again. */
export function styleRoot(variables: Readonly<Record<string, string>>) {
  if (typeof document === 'undefined') return
  for (const [name, value] of Object.entries(variables)) document.documentElement.style.setProperty(name, value)
}
