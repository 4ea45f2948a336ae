// What the stores of guides have in common: their records change step by step, while saves are still on their way.
import { ref } from 'vue'
import { lastUser } from '@/marlo/session/session'

/** How they call the server: the page is never covered, and nothing goes out in another user's name. */
export const guideCalls = () => ({ isUncovered: true, owner: lastUser() ?? null })

/** The server's answer to a save, over the record: what was `sent` and has changed since `before` stays. */
export function layAnswer<T extends object>(answer: T, { before, now, sent }: { before: T; now: T; sent: object }): T {
  const newer = Object.entries(now).filter(([name, value]) => name in sent && value !== Reflect.get(before, name))
  return { ...answer, ...Object.fromEntries(newer) }
}

/** Loads at most once in five seconds, and once for all who ask meanwhile. A load that failed is forgotten. */
export function seldom(load: () => Promise<boolean>) {
  const isLoading = ref(false)
  /** In milliseconds; 0 as long as there is nothing to rely on. */
  const lastFetchTime = ref(0)
  let loaded = Promise.resolve(false)

  async function ask() {
    const isLoaded = await load()
    isLoading.value = false
    if (!isLoaded) lastFetchTime.value = 0
    return isLoaded
  }
  function fetch() {
    if (isLoading.value || Date.now() - lastFetchTime.value < 5000) return loaded
    isLoading.value = true
    lastFetchTime.value = Date.now()
    loaded = ask()
    return loaded
  }
  function forget() {
    lastFetchTime.value = 0
  }
  return { isLoading, lastFetchTime, fetch, forget }
}
