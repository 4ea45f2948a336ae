import { createPinia, type StoreGeneric } from 'pinia'
import type { App } from 'vue'

const pinia = createPinia()
const living = new Map<string, StoreGeneric>()
pinia.use(({ store }) => {
  living.set(store.$id, store)
})

/** Installs the container that holds every store, one instance an id. */
export const setupStores = (app: App) => app.use(pinia)

/** Puts a store back to its beginning; whoever holds it goes on with it. */
export const resetStore = (id: string) => living.get(id)?.$reset()

/** Throws away every store but these: the next use of one makes it anew, from what the device holds then. */
export function forgetStores(kept: readonly string[]) {
  for (const [id, store] of living) {
    if (kept.includes(id)) continue
    store.$dispose()
    delete pinia.state.value[id]
    living.delete(id)
  }
}

export default setupStores
