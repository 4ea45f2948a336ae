/*
 * Keeps goals as records whose status is derived from their own fields, and moves their progress
 * in three ways: through the CRUD routes, the check-in routes and the update_goal action of
 * automation rules. Reaching the target stamps reachedTime, and the GOAL reminder finds goals by
 * that stamp alone.
 */
import { verdict } from '#core/change'
import { checkInOn, goalFields, goalStatus, goalStatusOf, isCheckedIn, takeBackOn } from '#core/goal'
import { action, type Trigger } from '../actions'
import { sql } from '../database'
import { dateTime, id, number, text } from '../fields'
import { records } from '../records'
import { refuse } from '../refusal'
import { heardAt, mostNotices, reminds } from '../reminders'
import { routes } from '../routes'

export const goals = records(
  'goal',
  {
    ...goalFields,
    /** When it last was. */
    reachedTime: dateTime.locked,
  },
  {
    offline: true,
    derive(user, goal, before) {
      const status = goalStatusOf(goal)
      // Only the step from active to completed gives a time. A goal that is complete when created
      // has no record before it and gets none, and saving a completed goal again leaves the time
      // as it was.
      const isReached = status === goalStatus.completed && before?.status === goalStatus.active
      return { status, ...(isReached && { reachedTime: heardAt(user) }) }
    },
  },
)

action('update_goal', { goalId: id, progress: number.required.named('进度增量') }, (user, { goalId, progress }) => {
  const { currentValue, targetValue, status } = goals.get(user, goalId)
  // Progress can't pass the target, but a value already beyond it isn't cut: 8 of 10 with +3
  // becomes 10, while 12 of 10 with +3 stays 12. Without a target there is no upper limit.
  const most = targetValue > 0 ? Math.max(targetValue, currentValue) : Infinity
  const goal = goals.update(user, goalId, { currentValue: Math.min(most, Math.max(0, currentValue + progress)) })
  // Compared with the status read before the update, so that more progress on a completed goal
  // doesn't set off goal_achieved again.
  const isReached = status !== goalStatus.completed && goal.status === goalStatus.completed
  return isReached && ({ type: 'goal_achieved', taskId: 0, recordId: goalId } satisfies Trigger)
})

const newest = { order: sql`reachedTime DESC`, limit: mostNotices }
reminds('GOAL', (user, { after }) =>
  goals.find(user, sql`reachedTime >= ${after}`, newest).map(({ id, title, reachedTime, currentValue, unit }) => ({
    id,
    at: reachedTime ?? '',
    title,
    content: `目标达成，共 ${currentValue} ${unit}`,
  })),
)

export default routes('/tallora/goal', goals.crud, {
  'POST /checkin': {
    query: { goalId: id, remark: text(500) },
    run: ({ user, query }) => {
      const goal = goals.device.reach(user, query.goalId)
      // made on two devices: the one that comes later has nothing to add
      if (isCheckedIn(goal, user.today)) refuse('今天已经打过卡了', verdict.unread)
      return goals.update(user, goal.id, checkInOn(goal, user.today))
    },
  },
  'POST /checkin/cancel': {
    query: { goalId: id },
    run: ({ user, query }) => {
      const goal = goals.device.get(user, query.goalId)
      return goals.update(user, goal.id, takeBackOn(goal, user.today))
    },
  },
})
