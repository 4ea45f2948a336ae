import type { Envelope, Fields } from '#core/value'
import { newId } from '@/marlo/helper/ids'
import type { CallOptions } from '@/marlo/request'

type Create = (payload: Fields, options: CallOptions) => Promise<Envelope | false>

/** A new record whose answer got lost may have been taken: sent again as it was, under its first id, it counts once. */
export function createOnce(call: Create) {
  /** The ids of their writes, by what was sent. */
  const unanswered = new Map<string, string>()
  return {
    async create(payload: Fields) {
      const record = JSON.stringify(payload)
      const changeId = unanswered.get(record) ?? newId('change_')
      unanswered.set(record, changeId)
      const reply = await call(payload, { changeId })
      if (reply) unanswered.delete(record)
      return reply
    },
    /** What was deleted may have been one of them, and can be made anew. */
    forget: () => unanswered.clear(),
  }
}
