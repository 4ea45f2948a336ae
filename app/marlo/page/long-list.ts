import { computed, ref, watch } from 'vue'

/**
 * Shows a long list from its beginning and more of it as the user comes near the end: thousands of rows at once would
 * hold up the page. <m-list-end @near="more"> stands behind the last row.
 *
 *   const { rows, more } = useLongList(() => store.memoList)
 */
export function useLongList<Item>(items: () => readonly Item[]) {
  const first = 8 // a screen of them
  const count = ref(first)
  let isAtEnd = false
  function more() {
    isAtEnd = count.value >= items().length
    if (!isAtEnd) count.value += 2 // no frame is late for them, and a thumb is no faster
  }
  // the rest of a list may come when its beginning has long been shown
  watch(
    () => items().length,
    () => isAtEnd && more(),
  )
  return {
    rows: computed(() => items().slice(0, count.value)),
    more,
    /** Draws it as far as a row that is to be shown. */
    reach(index: number) {
      count.value = Math.max(count.value, index + first)
    },
    /** For another list than before. */
    restart() {
      count.value = first
    },
  }
}
