import { onScopeDispose, shallowRef } from 'vue'

/** What was tapped tells its figures for two seconds, or until it is tapped again. */
export function useBrief<Item>() {
  const shown = shallowRef<Item>()
  let timer: ReturnType<typeof setTimeout> | undefined
  const hide = () => {
    clearTimeout(timer)
    shown.value = undefined
  }
  function tap(item: Item) {
    const isShown = shown.value === item
    hide()
    if (isShown) return
    shown.value = item
    timer = setTimeout(hide, 2000)
  }
  onScopeDispose(hide)
  return [shown, tap] as const
}
