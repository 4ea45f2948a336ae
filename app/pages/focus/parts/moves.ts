/*
 * Carries out a move on a focus session, asking first when it is a cancel, and then reports
 * success or failure.
 */
import { type FocusMove, type FocusSession, focusWords, toldOfRest } from '#core/focus'
import { useBusy } from '@/marlo/page/busy'
import { followFocus } from '@/marlo/service/focus-timer'
import { useFocusStore } from '@/marlo/store/focus'
import { complain, dialog, toast } from '@/phone/feedback'

const told = { start: '已开始', pause: '已暂停', resume: '继续专注', complete: '已完成', cancel: '已取消' }

/** Moves a session on, and tells how that went. */
export function useFocusMove() {
  followFocus()
  return useBusy(async ({ id, mode }: FocusSession, move: FocusMove) => {
    const [content, cancelText] = [focusWords(mode, '确定要取消这次专注吗？'), focusWords(mode, '继续专注')]
    const question = { title: '确认取消', content, cancelText, danger: true }
    // Declining leaves before the store is called, so the session stays as it is.
    if (move === 'cancel' && !(await dialog(question))) return
    toast('')
    // The move is part of the method's name: 'pause' calls pauseFocusSession. A new move needs a
    // store method named that way.
    if (await useFocusStore()[`${move}FocusSession`](id))
      toast(toldOfRest(mode, move) || told[move], { icon: 'success' })
    else complain('操作失败')
  })
}
