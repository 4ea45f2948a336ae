// Where features join the app's own course without the app knowing them.
import type { Envelope } from '#core/value'
import type { RequestConfig } from './request'

/** Steps that run one after another; one that fails doesn't stop the rest. */
function steps(name: string) {
  const joined = new Set<() => void>()
  return {
    join(step: () => void) {
      joined.add(step)
      return () => joined.delete(step)
    },
    run() {
      for (const step of joined) {
        try {
          step()
        } catch (error) {
          console.error(`[${name}]`, error)
        }
      }
    },
  }
}

/** A user signed in who is not the one that last used this device. */
export const userChanged = steps('user-changed')

/** Takes a write that can't be sent now, and answers in the server's place; nothing when it can't take it. */
type HandOff = (config: RequestConfig, isOnline: boolean) => Promise<Envelope | undefined>
let handOff: HandOff | undefined
export const offlineHandOff = {
  join(taker: HandOff) {
    handOff = taker
  },
  /** Asked online too: a write may have to wait behind an older one. */
  take: async (config: RequestConfig, isOnline: boolean) => handOff?.(config, isOnline),
}
