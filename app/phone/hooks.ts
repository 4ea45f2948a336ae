// A page's life, for the page itself and for every component inside it.
import { inject, onBeforeMount, onBeforeUnmount, onMounted, onScopeDispose, watch } from 'vue'
import type { Page, Query } from './open-pages'
import { appHidden, appShown, openPages, pageChanged, pageKey } from './open-pages'

function here() {
  const page = inject(pageKey)
  if (!page) throw new Error('Page hooks work only inside a page')
  return page
}

/** The page that the component stands in. */
export const usePage = (): Readonly<Pick<Page, 'route' | 'query' | 'shown'>> => here()

/** Once, before the first drawing. */
export function onLoad(fn: (query: Query) => unknown) {
  const { query } = here()
  onBeforeMount(() => void fn(query))
}

/** Each time the page becomes the top one, the first time included, and when the app returns to the foreground. */
export function onShow(fn: () => unknown) {
  const page = here()
  onMounted(() => page.shown && fn())
  watch(
    () => page.shown,
    shown => shown && fn(),
    { flush: 'post' },
  )
}

export function onHide(fn: () => unknown) {
  const page = here()
  watch(
    () => page.shown,
    shown => shown || fn(),
    { flush: 'sync' },
  )
}

/** When the page closes; a component that leaves an open page hears nothing. */
export function onUnload(fn: () => unknown) {
  const { id } = here()
  onBeforeUnmount(() => void (openPages.live.has(id) || fn()))
}

/** The indicator stops when the returned promise ends. */
export const onPullDownRefresh = (fn: () => unknown) => onScopeDispose(here().pulled.join(fn))

/** The user scrolled to the end. */
export const onReachBottom = (fn: () => unknown) => onScopeDispose(here().bottomReached.join(fn))
export const onPageScroll = (fn: (at: { scrollTop: number }) => unknown) => onScopeDispose(here().scrolled.join(fn))

/** The app returned to the foreground. Bound to no page; answers how to stop it. */
export const onAppShow = appShown.join
export const onAppHide = appHidden.join

/** Another page is on top, and about to be seen. Bound to no page either. */
export const onPageChange = pageChanged.join
