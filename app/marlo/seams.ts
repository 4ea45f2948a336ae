// Where features join the app's own course without the app knowing them.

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
