/** Lets the browser keep the app's files once the first page has settled. Browsers offer this on secure addresses only. */
export function keepForOffline() {
  if (!import.meta.env.PROD || !('serviceWorker' in navigator)) return
  async function keep() {
    const { active } = await navigator.serviceWorker.register('/sw.js')
    // what it kept was emptied since. Not at each start: a new release would wait until this worker has rested
    if (active && !(await caches.match('/'))) active.postMessage('keep')
  }
  const register = () => setTimeout(() => keep().catch(() => {}), 3000)
  if (document.readyState === 'complete') register()
  else addEventListener('load', register, { once: true })
}

/** Whether the server has a newer release than the one that runs; undefined when it doesn't answer. */
export async function hasNewRelease() {
  try {
    const start = await fetch('/', { cache: 'no-store', signal: AbortSignal.timeout(5000) })
    if (!start.ok) return undefined
    // the start page names all files of its release
    const page = await start.text()
    const scripts = [...document.querySelectorAll('script[type=importmap], script[type=module]')]
    return !scripts.every(script => page.includes(script.getAttribute('src') ?? script.textContent))
  } catch {
    return undefined
  }
}

/** Starts afresh, with the newest release. */
export const restartApp = () => location.reload()
