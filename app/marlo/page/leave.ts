import { appsTabRoute } from '@/marlo/config/entries'
import { back, pages, redirect, switchTab } from '@/phone/nav'

/** Back or, on a page that was opened by its address alone, to its feature's main page; from there to the apps tab. */
export function leavePage(main = '') {
  if (pages().length > 1) return back()
  return main ? redirect(main) : switchTab(appsTabRoute)
}
