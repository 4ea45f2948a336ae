import { computed, shallowRef } from 'vue'
import { useBusy } from '@/marlo/page/busy'

/** For `v-model`: a choice shows at once, and what was `saved` returns where it couldn't be saved. */
export function useChoice<Value>(saved: () => Value, save: (value: Value) => Promise<unknown>) {
  const chosen = shallowRef<Value>()
  const [choose] = useBusy(async (value: Value) => {
    chosen.value = value
    await save(value)
    chosen.value = undefined
  })
  return computed({ get: () => chosen.value ?? saved(), set: choose })
}
