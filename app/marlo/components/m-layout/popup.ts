import type { Component } from 'vue'
import { shallowRef, watchEffect } from 'vue'
import { toast } from '@/phone/feedback'

/** A popup that pages can do without: it is loaded when the page on screen first opens it. */
export function useLatePopup<Popup extends Component>(
  isOpen: () => boolean,
  load: () => Promise<{ default: Popup }>,
  close: () => void,
) {
  const popup = shallowRef<Popup>()
  watchEffect(async () => {
    if (!isOpen() || popup.value) return
    try {
      popup.value = (await load()).default
    } catch (error) {
      console.error('[popup]', error)
      close()
      toast('没有加载出来，请检查网络后重试')
    }
  })
  return popup
}
