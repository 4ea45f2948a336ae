// What the user's fingers do on a page's scroll box: scroll, come to the bottom, pull down to refresh.
import type { ShallowRef } from 'vue'
import { computed, onMounted, ref } from 'vue'
import type { Page } from './open-pages'

const pullLength = 64

export function useGestures(page: Page, view: Readonly<ShallowRef<HTMLElement | null>>) {
  // ---- to the bottom: only by the user's own scrolling, the run of his push included
  let lastScrolled = Number.NEGATIVE_INFINITY
  let isAtBottom = false

  function scrolledByUser({ timeStamp }: Event) {
    lastScrolled = timeStamp
    if (page.bottomReached.isEmpty()) return // to measure the page takes time
    const { scrollHeight = 0, scrollTop = 0, clientHeight = 0 } = view.value ?? {}
    const isNear = scrollHeight - scrollTop - clientHeight < 50
    if (isNear && !isAtBottom) page.bottomReached.call()
    isAtBottom = isNear
  }

  // ---- pulling down: an indicator comes over the page, which itself stays where it is, fixed bars and all
  const pulled = ref(0)
  let start: { x: number; y: number } | undefined
  let canPull = false

  /** A finger in a popup or in a scrolled list of its own means that, not the page. */
  function isForPage(target: EventTarget | null) {
    for (let el = target; el instanceof Element && el !== view.value; el = el.parentElement)
      if (el.scrollTop > 0 || getComputedStyle(el).position === 'fixed') return false
    return view.value?.scrollTop === 0
  }
  function touched({ touches, target }: TouchEvent) {
    const [finger] = touches
    start = finger && touches.length === 1 ? { x: finger.clientX, y: finger.clientY } : undefined
    canPull = page.pullDownRefresh && !page.refreshing && isForPage(target)
  }
  function moved(event: TouchEvent) {
    const [finger] = event.touches
    if (!finger || !start) return
    if (event.defaultPrevented) return released() // a card is being dragged
    const down = finger.clientY - start.y
    const aside = Math.abs(finger.clientX - start.x)
    if (down < -10) scrolledByUser(event)
    else lastScrolled = event.timeStamp
    if (!pulled.value && aside > Math.max(10, down)) canPull = false
    if (canPull) pulled.value = Math.max(0, Math.min(1.5 * pullLength, (down - 10) / 2))
  }
  function released() {
    start = undefined
    pulled.value = 0
  }
  function lifted() {
    const isEnough = pulled.value >= pullLength
    released()
    if (isEnough) void refresh(page)
  }

  onMounted(() => {
    const on = <Name extends keyof HTMLElementEventMap>(name: Name, fn: (event: HTMLElementEventMap[Name]) => void) =>
      view.value?.addEventListener(name, fn, { passive: true })
    on('scroll', event => {
      if (!page.scrolled.isEmpty()) page.scrolled.call({ scrollTop: view.value?.scrollTop ?? 0 })
      if (event.timeStamp - lastScrolled < 300) scrolledByUser(event)
    })
    on('wheel', event => event.deltaY > 0 && scrolledByUser(event))
    on('keydown', event => {
      if (['ArrowDown', 'PageDown', 'End'].includes(event.key)) lastScrolled = event.timeStamp
    })
    on('touchstart', touched)
    on('touchmove', moved)
    on('touchend', lifted)
    on('touchcancel', released)
  })
  return { pulled, shift: computed(() => (page.refreshing ? pullLength : pulled.value)) }
}

async function refresh(page: Page) {
  page.refreshing = true
  for (const end of await Promise.allSettled(page.pulled.call()))
    if (end.status === 'rejected') console.error(end.reason)
  page.refreshing = false
}
