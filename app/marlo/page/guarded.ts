import { ref } from 'vue'
import { requireLogin } from '@/marlo/helper/auth-guard'
import { onShow } from '@/phone/hooks'

/** How far a page is with what it shows; <m-list-state> draws it. */
export type PageState = 'loading' | 'ready' | 'error'

/**
 * A page for signed-in users. Each time it comes to the top, the server is asked whether the session holds; then the
 * page loads, unless it did so less than `freshFor` milliseconds ago. A load that throws or answers `false` has failed.
 */
export function useGuardedPage(load: () => unknown, { freshFor = 0 } = {}) {
  const state = ref<PageState>('loading')
  let loadedAt = Number.NEGATIVE_INFINITY
  let latest = 0

  async function reload() {
    const turn = ++latest
    if (state.value === 'error') state.value = 'loading'
    let isLoaded = false
    try {
      isLoaded = (await load()) !== false
    } catch (error) {
      console.error('[page]', error)
    }
    if (turn !== latest) return
    state.value = isLoaded ? 'ready' : 'error'
    loadedAt = isLoaded ? Date.now() : Number.NEGATIVE_INFINITY
  }

  onShow(async () => {
    const isSignedIn = await requireLogin({ verifyWithServer: true })
    if (isSignedIn && Date.now() - loadedAt >= freshFor) await reload()
  })
  return { state, reload }
}
