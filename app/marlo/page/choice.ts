import { computed, shallowRef } from 'vue'

/**
 * For `v-model`: a choice shows at once, and what was `saved` returns where it couldn't be saved. Who thinks better of
 * it meanwhile is heard too.
 */
export function useChoice<Value>(saved: () => Value, save: (value: Value) => Promise<unknown>) {
  const chosen = shallowRef<Value>()
  let latest = 0
  async function choose(value: Value) {
    const turn = ++latest
    chosen.value = value
    await save(value)
    if (turn === latest) chosen.value = undefined
  }
  return computed({ get: () => chosen.value ?? saved(), set: choose })
}
