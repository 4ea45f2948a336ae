// What the user did without getting an answer is found out as soon as the server can be had.
import { watch } from 'vue'
import { isAnyLeft, silence } from '@/marlo/request/unanswered'
import { serverAnswered, userChanged } from '@/marlo/seams'
import { findOut, startAnew } from '@/marlo/service/outcomes'
import { useUserStore } from '@/marlo/store/user'
import { onPageChange } from '@/phone/hooks'
import { onNetworkChange } from '@/phone/network'

export default function watchOutcomes() {
  const findNew = () => silence.isNew && void findOut()
  const findAny = () => (silence.isNew || isAnyLeft()) && void findOut()
  watch(
    () => useUserStore().isLogin,
    isLogin => isLogin && void startAnew(),
    { immediate: true },
  )
  userChanged.join(startAnew)
  serverAnswered.join(findNew)
  onPageChange(findAny)
  onNetworkChange(type => type !== 'none' && findAny())
}
