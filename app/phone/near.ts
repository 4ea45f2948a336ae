/** The box that an element scrolls in. */
function scrollerOf(element: Element) {
  let box = element.parentElement
  while (box && !/auto|scroll/.test(getComputedStyle(box).overflowY)) box = box.parentElement
  return box
}

/**
 * Calls `fn` as long as the element is less than two screens away and what stands before it grows by that, once a frame;
 * answers how to stop.
 */
export function whileNear(element: Element, fn: () => unknown) {
  const observer = new IntersectionObserver(([entry]) => entry?.isIntersecting && fn(), {
    root: scrollerOf(element),
    rootMargin: '200% 0px',
  })
  // an observer tells only of changes, and the element may still be near
  const growth = new ResizeObserver(() => {
    observer.unobserve(element)
    observer.observe(element)
  })
  if (element.parentElement) growth.observe(element.parentElement)
  return () => {
    observer.disconnect()
    growth.disconnect()
  }
}

/** How near to the edge of its box a finger has to be for the box to scroll along. */
const edge = 130

/** While a finger drags something near an edge of the box around it, the box scrolls; answers how to stop. */
export function scrollAlong(element: Element, finger: () => number, scrolled: (by: number) => void) {
  const box = scrollerOf(element)
  let frame = 0
  function step() {
    frame = requestAnimationFrame(step)
    if (!box) return
    const { top, bottom } = box.getBoundingClientRect()
    const beyond = Math.min(0, finger() - top - edge) + Math.max(0, finger() - bottom + edge)
    const before = box.scrollTop
    box.scrollTop += beyond / 8
    if (box.scrollTop !== before) scrolled(box.scrollTop - before)
  }
  step()
  return () => cancelAnimationFrame(frame)
}
