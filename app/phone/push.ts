// Messages that arrive though the app is closed. The maker of the browser brings them.
import { deviceInfo } from './device'
import { notifyPermission } from './notify'

/** Why a closed app hears nothing. */
export type Hurdle =
  | 'insecure' // the address isn't https
  | 'inBrowser' // an iPhone gives messages to apps on the home screen alone
  | 'unsupported'
  | 'notAsked'
  | 'refused'
  | 'unreached' // the maker's service, as some are in mainland China

/** What stands in the way, as far as the device itself knows. */
export function pushHurdle(): Hurdle | undefined {
  if (!globalThis.isSecureContext) return 'insecure'
  const isInstalled = matchMedia('(display-mode: standalone)').matches
  if (!('PushManager' in globalThis && 'serviceWorker' in navigator && 'Notification' in globalThis))
    return deviceInfo().platform === 'ios' && !isInstalled ? 'inBrowser' : 'unsupported'
  const permission = notifyPermission()
  return permission === 'granted' ? undefined : permission === 'denied' ? 'refused' : 'notAsked'
}

/** Browsers wait without end for a service that is out of reach. */
const patience = 20_000
const inTime = <T>(answer: Promise<T>) =>
  Promise.race([answer, new Promise<never>((_, reject) => setTimeout(reject, patience))])

const textOf = (key: ArrayBuffer | null) =>
  btoa(String.fromCharCode(...new Uint8Array(key ?? [])))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replaceAll('=', '')

/** Where the server that has this key reaches the device; nothing when the service can't be had. */
export async function subscribeToPush(applicationServerKey: string) {
  try {
    const { pushManager } = await inTime(navigator.serviceWorker.ready)
    const known = await pushManager.getSubscription()
    const isIts = known && textOf(known.options.applicationServerKey) === applicationServerKey
    if (known && !isIts) await known.unsubscribe()
    const made = isIts ? known : await inTime(pushManager.subscribe({ userVisibleOnly: true, applicationServerKey }))
    const { endpoint, keys } = made.toJSON()
    return { endpoint, ...keys, site: location.host }
  } catch (error) {
    console.warn('[推送]', error)
    return undefined
  }
}

/** Nothing more arrives, and what has arrived goes: whoever uses the phone next has nothing to do with it. */
export async function endPush() {
  const worker = await navigator.serviceWorker?.getRegistration()
  for (const notice of (await worker?.getNotifications?.()) ?? []) notice.close()
  await (await worker?.pushManager?.getSubscription())?.unsubscribe()
}
