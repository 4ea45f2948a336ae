import { watch } from 'vue'
import { askWhose } from '@/marlo/helper/whose'
import { useUserStore } from '@/marlo/store/user'

/** He may have closed the app without an answer, or signed in by a password that he had set by a code. */
export default () =>
  watch(
    () => useUserStore().userInfo.isUnsure,
    isUnsure => isUnsure && void askWhose(),
    { immediate: true },
  )
