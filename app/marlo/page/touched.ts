import { onScopeDispose, type Ref, watch } from 'vue'
import { cover } from '@/phone/covers'
import { dialog } from '@/phone/feedback'
import { useBusy } from './busy'

/** Asks before what someone wrote is lost. */
export const mayThrowAway = () =>
  dialog({ title: '提示', content: '内容还没有保存，要放弃吗？', confirmText: '放弃', cancelText: '继续编辑' })

/**
 * A touched form is one more cover over its page: whoever goes back is asked first. Answers how to leave, and how to take
 * the cover away once all is saved.
 */
export function useLeaving(isTouched: Readonly<Ref<boolean>>, leave: () => unknown) {
  let uncover = () => {}
  onScopeDispose(() => uncover())
  const [askToLeave] = useBusy(async () => {
    if (!(await mayThrowAway())) return
    uncover()
    await leave()
  })
  watch(isTouched, touched => {
    uncover()
    uncover = touched ? cover(askToLeave) : () => {}
  })
  return { leave: () => (isTouched.value ? askToLeave() : leave()), uncover: () => uncover() }
}
