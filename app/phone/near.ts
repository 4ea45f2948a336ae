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
