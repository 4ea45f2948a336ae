/** The box that an element scrolls in. */
function scrollerOf(element: Element) {
  let box = element.parentElement
  while (box && !/auto|scroll/.test(getComputedStyle(box).overflowY)) box = box.parentElement
  return box
}

/** Calls `fn` as long as the element is less than two screens away, once a frame; answers how to stop. */
export function whileNear(element: Element, fn: () => unknown) {
  const observer = new IntersectionObserver(
    async ([entry]) => {
      if (!entry?.isIntersecting) return
      await fn()
      observer.unobserve(element) // an observer tells only of changes, and it may still be near
      observer.observe(element)
    },
    { root: scrollerOf(element), rootMargin: '200% 0px' },
  )
  observer.observe(element)
  return () => observer.disconnect()
}
