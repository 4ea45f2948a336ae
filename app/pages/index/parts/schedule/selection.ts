import { computed, reactive, ref } from 'vue'
import type { ScheduleItem } from '#core/agenda'
import { useBusy } from '@/marlo/page/busy'

/** Puts a key into a set, or takes it out; answers whether it is in now. */
export function flip(keys: Set<string>, key: string) {
  const isOut = keys.delete(key)
  if (!isOut) keys.add(key)
  return !isOut
}

/** Several entries at once. Only what is on screen can be selected: nothing that is out of sight gets deleted. */
export function useSelection(visible: () => ScheduleItem[]) {
  const isOn = ref(false)
  const keys = reactive(new Set<string>())
  const selected = computed(() => visible().filter(item => keys.has(item.key)))

  function selectAll() {
    const areAll = selected.value.length === visible().length
    keys.clear()
    if (!areAll) for (const { key } of visible()) keys.add(key)
  }
  function end() {
    isOn.value = false
    keys.clear()
  }
  /** Does something with them, and is over then, unless that answers `false`. */
  const [apply, isBusy] = useBusy(async (task: (items: ScheduleItem[]) => unknown) => {
    if (!selected.value.length) return
    let isDone: unknown
    try {
      isDone = await task(selected.value)
    } finally {
      if (isDone !== false) end()
    }
  })
  return { isOn, keys, selected, selectAll, end, apply, isBusy }
}
