interface DeviceInfo {
  platform: 'ios' | 'android' | 'other'
  statusBarHeight: number
  safeArea: { top: number; bottom: number; left: number; right: number }
  windowWidth: number
  windowHeight: number
  language: string
  timeZone: string
  pixelRatio: number
}

const inBrowser = typeof document !== 'undefined'

function platform() {
  const { userAgent, maxTouchPoints } = navigator
  if (/android/i.test(userAgent)) return 'android'
  // an iPad calls itself a Mac, but no Mac has a touch screen
  return /iphone|ipad|ipod/i.test(userAgent) || (/macintosh/i.test(userAgent) && maxTouchPoints > 1) ? 'ios' : 'other'
}

/** Only style sheets know the screen's unsafe edges. */
function safeArea() {
  const probe = document.createElement('div')
  const edges = ['top', 'right', 'bottom', 'left'].map(edge => `env(safe-area-inset-${edge}, 0px)`)
  probe.style.cssText = `position: fixed; visibility: hidden; padding: ${edges.join(' ')}`
  document.documentElement.append(probe)
  const { paddingTop, paddingRight, paddingBottom, paddingLeft } = getComputedStyle(probe)
  probe.remove()
  const [top = 0, right = 0, bottom = 0, left = 0] = [paddingTop, paddingRight, paddingBottom, paddingLeft].map(
    length => Number.parseFloat(length) || 0,
  )
  return { top, right, bottom, left }
}

let zone = { shift: Number.NaN, name: '' }
/** Newer browsers know the zone's name without setting up a formatter, which takes a slow phone 100 ms at the start. */
export const zoneName = () =>
  typeof Temporal === 'undefined' ? Intl.DateTimeFormat().resolvedOptions().timeZone : Temporal.Now.timeZoneId()
/** The user's own: "Asia/Shanghai". Its name is asked for once, until he travels. */
export function timeZone() {
  const shift = new Date().getTimezoneOffset()
  if (shift !== zone.shift) zone = { shift, name: zoneName() }
  return zone.name
}

let edges: { at: string; safeArea: DeviceInfo['safeArea'] } | undefined

export function deviceInfo(): DeviceInfo {
  if (!inBrowser) {
    const nothing = { top: 0, right: 0, bottom: 0, left: 0 }
    const screen = { statusBarHeight: 0, safeArea: nothing, windowWidth: 390, windowHeight: 844, pixelRatio: 1 }
    return { platform: 'other', language: 'zh-CN', timeZone: timeZone(), ...screen }
  }
  const at = `${innerWidth} ${innerHeight}` // the edges change only when the device is turned
  if (edges?.at !== at) edges = { at, safeArea: safeArea() }
  return {
    platform: platform(),
    statusBarHeight: edges.safeArea.top,
    safeArea: edges.safeArea,
    windowWidth: document.getElementById('app')?.clientWidth || innerWidth,
    windowHeight: innerHeight,
    language: navigator.language,
    timeZone: timeZone(),
    pixelRatio: devicePixelRatio,
  }
}

/** The address under which the app was opened; links that people share begin with it. */
export const appOrigin = () => (inBrowser ? location.origin : '')
