/*
 * Moves a focus session on by a random step, or starts a new one, for some task if there is any.
 */
import type { LivedKind } from '../chance'

export default {
  uses: 'focus focusSessionList createFocusSession updateFocusSession deleteFocusSession',
  texts: ['notes'],
  sees: ['taskTitle', 'status', 'startTime', 'endTime', 'actualDuration', 'breaks'],
  taps({ pick, one, store, all }) {
    const active = all('focus').find(({ isActive, isPaused }) => isActive || isPaused)
    const move = ['pause', 'resume', 'complete', 'cancel'][pick(4)]
    // When pick(3) gives 0, a new session is started although another is still active or paused.
    if (active && pick(3)) return store('focus')[`${move}FocusSession`]!(active.id)
    const task = one('task')
    return store('focus').startNewSession!({
      plannedDuration: 25,
      ...(task && { taskId: task.id, taskTitle: task.title }),
    })
  },
} satisfies LivedKind
