import { nextTick, ref } from 'vue'

/** What the page on screen sets to follow the theme; popups and questions, which lie outside its root, bring it along. */
export const palette = ref('')

/**
 * What shows around the page on screen, the phone's own bar above it and the ground that a pull lays bare, takes the
 * page's colours: a page may have some of its own.
 */
export async function matchEdges() {
  await nextTick() // they may have changed just now
  const page = document.querySelector<HTMLElement>('.page:not([style*="display: none"])')
  const root = page?.querySelector('.page-scroll > *')
  if (!page || !root) return
  palette.value = (root.classList.contains('themed') && root.getAttribute('style')) || ''
  const colors = getComputedStyle(root)
  page.style.backgroundColor = colors.getPropertyValue('--color-bg')
  document.querySelector('meta[name=theme-color]')?.setAttribute('content', colors.getPropertyValue('--color-card'))
}
