/** Lets the browser keep the app's files once the first page has settled. Browsers offer this on secure addresses only. */
export function keepForOffline() {
  if (!import.meta.env.PROD || !('serviceWorker' in navigator)) return
  const register = () => setTimeout(() => navigator.serviceWorker.register('/sw.js').catch(() => {}), 3000)
  if (document.readyState === 'complete') register()
  else addEventListener('load', register, { once: true })
}

/** Whether the server has a newer release than the one that runs; undefined when it doesn't answer. */
export async function hasNewRelease() {
  try {
    // names all files of its release; the first script's name changes with anything in the app
    const worker = await fetch('/sw.js', { cache: 'no-store', signal: AbortSignal.timeout(5000) })
    const script = document.querySelector('script[type=module][src]')?.getAttribute('src') ?? ''
    return worker.ok ? !(await worker.text()).includes(script) : undefined
  } catch {
    return undefined
  }
}

/** Starts afresh, with the newest release. */
export const restartApp = () => location.reload()
