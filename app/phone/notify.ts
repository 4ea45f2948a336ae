// Tells something by itself: as a notification of the system where that is allowed, else over the pages.
import { layers, type Notice } from './feedback'
import { listeners } from './listeners'

/** 'unsupported': this browser has none, or not at this address. */
type Permission = NotificationPermission | 'unsupported'

const isSupported = () => globalThis.isSecureContext && 'Notification' in globalThis
export const notifyPermission = (): Permission => (isSupported() ? Notification.permission : 'unsupported')
export async function askToNotify(): Promise<Permission> {
  return isSupported() ? Notification.requestPermission() : 'unsupported'
}

/** Someone tapped what was told; heard with what it is about. */
export const noticeOpened = listeners<[about: unknown]>()
const open = (about: unknown) => {
  globalThis.focus()
  noticeOpened.call(about)
}

async function tellSystem({ title, text, about }: Notice) {
  const looks = { body: text, icon: '/icons/app-192.png', tag: `notice-${about.id}` }
  const worker = await navigator.serviceWorker?.getRegistration()
  // phones take them from the service worker alone
  if (worker?.active) return worker.showNotification(title, { ...looks, data: { about } })
  new Notification(title, looks).onclick = () => open(about)
}

/** Answers where it shows. */
export async function notify(notice: Notice): Promise<'system' | 'app'> {
  if (notifyPermission() === 'granted') {
    try {
      await tellSystem(notice)
      return 'system'
    } catch (error) {
      console.warn('[通知]', error)
    }
  }
  tellHere(notice)
  return 'app'
}

/** Over the pages, wherever else it could show. */
export const tellHere = (notice: Notice) => void (layers.notice = notice)

/** What shows over the pages was tapped, or put away. */
export function closeNotice({ isOpened = false } = {}) {
  const { notice } = layers
  layers.notice = undefined
  if (notice && isOpened) open(notice.about)
}
