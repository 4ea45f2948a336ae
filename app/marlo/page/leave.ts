import { appsTabRoute } from '@/marlo/config/entries'
import { back, pages, switchTab } from '@/phone/nav'

/** Back or, on a page that was opened by its address alone, to the apps tab. */
export const leavePage = () => (pages().length > 1 ? back() : switchTab(appsTabRoute))
