import { onScopeDispose, ref } from 'vue'
import { requireLogin } from '@/marlo/helper/auth-guard'
import { newsCame } from '@/marlo/seams'
import { onPullDownRefresh, onShow, usePage } from '@/phone/hooks'

/** How far a page is with what it shows; <m-list-state> draws it. */
export type PageState = 'loading' | 'ready' | 'error'

/**
 * Loads when it is told to, or the page is pulled down; of overlapping loads the newest counts. One that throws or
 * answers `false` has failed.
 */
export function useLoad(load: () => unknown) {
  const state = ref<PageState>('loading')
  /** When it last loaded what it shows. */
  const loaded = { at: Number.NEGATIVE_INFINITY }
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
    loaded.at = isLoaded ? Date.now() : Number.NEGATIVE_INFINITY
  }
  onPullDownRefresh(reload)
  return { state, reload, loaded }
}

export interface Guarded {
  freshFor?: number
  /** Kinds that are read only online; the lists that the device keeps follow by themselves. */
  standsOn?: readonly string[]
}

/**
 * A page for signed-in users. Each time it comes to the top, the server is asked whether the session holds; then the
 * page loads, unless it did so less than `freshFor` milliseconds ago. While it is open it loads again when others have
 * changed a kind of record that it stands on.
 */
export function useGuardedPage(load: () => unknown, { freshFor = 0, standsOn = [] }: Guarded = {}) {
  const page = usePage()
  const { state, reload, loaded } = useLoad(load)

  onShow(async () => {
    const isSignedIn = await requireLogin({ verifyWithServer: true })
    if (isSignedIn && Date.now() - loaded.at >= freshFor) await reload()
  })
  const leave = newsCame.join(kinds => {
    if (!standsOn.some(kind => kinds.has(kind))) return
    loaded.at = Number.NEGATIVE_INFINITY // it loads on its next show
    if (page.shown) void reload()
  })
  onScopeDispose(leave)
  return { state, reload }
}
