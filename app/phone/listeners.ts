/** Functions called in the order in which they joined; one that fails doesn't keep the others from being called. */
export function listeners<Values extends unknown[]>() {
  const joined = new Set<{ fn: (...values: Values) => unknown }>()
  return {
    /** Answers how to leave. */
    join(fn: (...values: Values) => unknown) {
      const one = { fn }
      joined.add(one)
      return () => {
        joined.delete(one)
      }
    },
    isEmpty: () => joined.size === 0,
    call: (...values: Values) =>
      [...joined].map(({ fn }) => {
        try {
          return fn(...values)
        } catch (error) {
          console.error(error)
        }
      }),
  }
}
export type Listeners<Values extends unknown[]> = ReturnType<typeof listeners<Values>>
