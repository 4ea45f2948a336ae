// What lies over a page and can be closed: popups, enlarged pictures. Going back closes the topmost, and leaves the page.
import { computed, shallowRef } from 'vue'
import { openPages } from './open-pages'

interface Cover {
  /** The page that it opened over. */
  page: string
  close(): unknown
  /** It begins at the screen's lower edge. */
  isSheet: boolean
}
const covers = shallowRef<readonly Cover[]>([])

/** Those over the page on screen, from the bottom up. */
export const openCovers = computed(() => covers.value.filter(({ page }) => page === openPages.top.value))

export const isSheetOpen = computed(() => openCovers.value.some(({ isSheet }) => isSheet))

/** Tells that something opened; answers how to tell that it is closed. `close` asks it to. */
export function cover(close: () => unknown, { isSheet = false } = {}) {
  const one = { page: openPages.top.value, close, isSheet }
  covers.value = [...covers.value, one]
  return () => {
    covers.value = covers.value.filter(other => other !== one)
  }
}
