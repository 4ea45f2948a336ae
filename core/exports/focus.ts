/*
 * Gives a focus session one spreadsheet row, with its mode and status put into words by the
 * lookups from '../focus'.
 */
import type { Exported } from '../export'
import { type FocusSession, focusLook, focusStatusLabel } from '../focus'

export default {
  row: session => ({
    开始时间: session.startTime,
    结束时间: session.endTime,
    模式: focusLook(session.mode).name,
    事项: session.taskTitle,
    状态: focusStatusLabel(session.status),
    分钟: session.actualDuration,
    备注: session.notes,
  }),
} satisfies Exported<FocusSession>
