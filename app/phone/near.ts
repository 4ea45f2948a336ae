/** The box that an element scrolls in. */
function scrollerOf(element: Element) {
  let box = element.parentElement
  while (box && !/auto|scroll/.test(getComputedStyle(box).overflowY)) box = box.parentElement
  return box
}

/** Screens that are drawn ahead: while the user scrolls only the next ones, at rest as many as he may pass in one go. */
const [next, ahead] = [1.5, 12]
/** Milliseconds without scrolling after which he rests. */
const rest = 150

/**
 * Calls `fn`, which puts more before the element, until that is far enough below what is seen. A page that grows under
 * the finger stutters: it does so while nobody scrolls. Answers how to stop.
 */
export function whileNear(element: Element, fn: () => unknown) {
  const root = scrollerOf(element)
  let scrolledAt = Number.NEGATIVE_INFINITY
  const isResting = () => performance.now() - scrolledAt > rest
  const watchWithin = (screens: number, mayGrow: () => boolean) =>
    new IntersectionObserver(([entry]) => entry?.isIntersecting && mayGrow() && fn(), {
      root,
      rootMargin: `${screens * 100}% 0px`,
    })
  const observers = [watchWithin(next, () => !isResting()), watchWithin(ahead, isResting)]
  /** Observers tell only of changes: asked anew, they tell how it is. */
  function look() {
    for (const observer of observers) {
      observer.unobserve(element)
      observer.observe(element)
    }
  }
  const growth = new ResizeObserver(look)
  if (element.parentElement) growth.observe(element.parentElement)

  let timer: ReturnType<typeof setTimeout> | undefined
  function scrolled() {
    scrolledAt = performance.now()
    clearTimeout(timer)
    timer = setTimeout(look, rest + 10)
  }
  root?.addEventListener('scroll', scrolled, { passive: true })
  return () => {
    clearTimeout(timer)
    root?.removeEventListener('scroll', scrolled)
    growth.disconnect()
    for (const observer of observers) observer.disconnect()
  }
}

/** Calls `fn` when the element, or the first bit of it, is seen; answers how to stop. */
export function whenSeen(element: Element, fn: () => unknown) {
  const observer = new IntersectionObserver(entries => entries.some(entry => entry.isIntersecting) && fn())
  observer.observe(element)
  return () => observer.disconnect()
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
