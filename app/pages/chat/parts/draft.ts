import { ref, watch } from 'vue'
import { textOf } from '#core/value'
import { keep, ownKey } from '@/marlo/offline/keep'
import { signedInUser } from '@/marlo/session/session'
import { kept } from '@/phone/kept'

/** What is being written to the shop. It stays on the device until it is sent, whoever leaves the page meanwhile. */
export function useDraft() {
  const text = ref('')
  const place = ownKey('chat')
  /** Another window may have let someone else in. */
  const isHis = () => signedInUser() !== undefined && ownKey('chat') === place

  const left = isHis() ? kept.get(place).catch(() => '') : Promise.resolve('')
  void left.then(found => {
    text.value ||= textOf(found)
  })
  watch(text, now => {
    if (isHis()) keep([[place, now || undefined]]).catch(() => {})
  })
  return text
}
