import { nextTick } from 'vue'

/** Colours the whole app: variables of the style sheet, by name. */
export function paint(colors: Readonly<Record<string, string>>) {
  const { classList, style } = document.documentElement
  classList.add('themed')
  for (const [name, color] of Object.entries(colors)) style.setProperty(name, color)
}

/**
 * What shows around the page on screen, the phone's own bar above it and the ground that a pull lays bare, takes the
 * page's colours: a page may have some of its own. So may it have a layout for wide windows.
 */
export async function matchEdges() {
  await nextTick() // they may have changed just now
  const page = document.querySelector<HTMLElement>('.page:not([style*="display: none"])')
  const root = page?.querySelector('.page-scroll > *')
  if (!page || !root) return
  document.documentElement.classList.toggle('wide', root.classList.contains('wide'))
  const colors = getComputedStyle(root)
  page.style.backgroundColor = colors.getPropertyValue('--color-bg')
  document.querySelector('meta[name=theme-color]')?.setAttribute('content', colors.getPropertyValue('--color-card'))
}
