import { onScopeDispose, watch } from 'vue'
import { appsTabRoute } from '@/marlo/config/entries'
import { tabs } from '@/marlo/config/routes'
import { openCovers } from '@/phone/covers'
import { toast } from '@/phone/feedback'
import { usePage } from '@/phone/hooks'
import { back, pages, redirect, switchTab } from '@/phone/nav'

/** Back or, on a page that was opened by its address alone, to its feature's main page; from there to the apps tab. */
export function leavePage(main = '') {
  if (pages().length > 1) return back()
  return main ? redirect(main) : switchTab(appsTabRoute)
}

/** What a page's own back button does: as the phone's, it first closes what lies over the page, a touched form say. */
export function stepBack() {
  const cover = openCovers.value.at(-1)
  if (cover) cover.close()
  else void leavePage()
}

/** To a given page: back, where it lies below this one, else in this one's place. */
export function redirectToPage(route: string) {
  if (tabs.some(({ pagePath }) => `/${pagePath}` === route)) return switchTab(route)
  const open = pages().map(page => `/${page.route}`)
  const place = open.slice(0, -1).lastIndexOf(route)
  return place < 0 ? redirect(route) : back(open.length - 1 - place)
}

/**
 * Tells the good news and goes on a moment later, unless the user has left the page by himself. What lies over it by then,
 * the sign-in say, comes first.
 */
export function useFarewell() {
  const page = usePage()
  let isOpen = true
  onScopeDispose(() => {
    isOpen = false
  })
  return async (text: string, goOn: () => unknown, pause = 500) => {
    if (text) toast(text, { icon: 'success' })
    await new Promise(done => setTimeout(done, pause))
    if (isOpen && !page.shown) await new Promise(done => watch(() => page.shown, done, { once: true }))
    if (isOpen) await goOn()
  }
}
