import type { Fields, Id } from '#core/value'

interface Triggered {
  success: boolean
  triggered: number
  total: number
  message: string
}

/** No rules are loaded yet, so no trigger has anything to run. */
const trigger = async (_id: Id, _extra: Fields): Promise<Triggered> => ({
  success: true,
  triggered: 0,
  total: 0,
  message: '自动化规则未初始化',
})

/** Has the server run the user's automation rules; whoever raises a trigger doesn't wait for it. */
export const automationService = { triggerTaskCreated: trigger, triggerTaskCompleted: trigger }
