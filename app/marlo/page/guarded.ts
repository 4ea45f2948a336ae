import { onScopeDispose, ref, watch } from 'vue'
import { requireLogin } from '@/marlo/helper/auth-guard'
import { isAnyUnsent, whenSent } from '@/marlo/offline/unsent'
import { newsCame, outcomeKnown } from '@/marlo/seams'
import { isHeard } from '@/marlo/service/news'
import { onPullDownRefresh, onShow, usePage } from '@/phone/hooks'
import { onNetworkChange } from '@/phone/network'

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
  /** It shows others' records, and may have been opened in a tunnel: it loads when the server can be heard again. */
  isShared?: boolean
}

/**
 * A page that everybody sees, or a part of one. It loads each time that it comes to the top, unless it did so less than
 * `freshFor` milliseconds ago; while it is open, when others have changed a kind of record that it stands on; and when
 * the network is back, if it failed without one. What was written here is sent before.
 */
export function useOpenPage(load: () => unknown, guarded: Guarded = {}) {
  return useShownPage(load, () => true, guarded)
}

/** The same for signed-in users: before each load the server is asked whether the session holds. */
export function useGuardedPage(load: () => unknown, guarded: Guarded = {}) {
  return useShownPage(load, () => requireLogin({ verifyWithServer: true }), guarded)
}

function useShownPage(
  load: () => unknown,
  mayLoad: () => boolean | Promise<boolean>,
  { freshFor = 0, standsOn = [], isShared = false }: Guarded,
) {
  const page = usePage()
  /** The server couldn't know yet of all that was written here when it last loaded. */
  let isBehind = false
  const { state, reload, loaded } = useLoad(async () => {
    isBehind = false
    if (isAnyUnsent.value) await whenSent()
    isBehind = isAnyUnsent.value
    return load()
  })

  onShow(async () => {
    const isAllowed = await mayLoad()
    if (isAllowed && Date.now() - loaded.at >= freshFor) await reload()
  })
  function renew() {
    loaded.at = Number.NEGATIVE_INFINITY // it loads on its next show
    if (page.shown) void reload()
  }
  const leave = newsCame.join(kinds => {
    if (standsOn.some(kind => kinds.has(kind))) renew()
  })
  onScopeDispose(leave)
  onScopeDispose(outcomeKnown.join(renew))
  watch(isAnyUnsent, isLeft => !isLeft && isBehind && renew())
  if (isShared) watch(isHeard, isOpen => isOpen && page.shown && void reload())
  const isStuck = () => page.shown && state.value === 'error'
  onScopeDispose(onNetworkChange(type => type !== 'none' && isStuck() && void reload()))
  return { state, reload }
}
