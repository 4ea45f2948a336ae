import { createdId, type Envelope, type Fields, isEqual, isOk } from '#core/value'
import { newId } from '@/marlo/helper/ids'
import { isAnswered } from '@/marlo/offline/delivery'
import type { CallOptions } from '@/marlo/request'
import { sentBefore } from '@/marlo/request/unanswered'
import { lastUser } from '@/marlo/session/session'

type Call = ((sent: Fields, options: CallOptions) => Promise<Envelope | false>) & { endpoint?: { path: string } }

/**
 * The one record that a form makes. The request client sees to it that the same record sent again counts once; here it
 * may have been changed since its answer got lost. Each form has its own, a sheet a new one at each opening.
 */
export class OneWrite {
  /** By this a record that devices keep is known until the server has named it: made again, it is the same one. */
  readonly tempId = newId('temp_')
  private unanswered: Fields | undefined
  /** It is there, and lacks what was changed. */
  private made: Envelope | undefined

  /**
   * Where a word was changed since its answer got lost, it first goes out as it was, and then as it is now: that leaves
   * one record, with the new word.
   */
  async make(calls: { create: Call; update: Call }, record: Fields): Promise<Envelope | false> {
    if (!this.made) {
      const path = calls.create.endpoint?.path ?? ''
      const sent = (this.unanswered ??= (await sentBefore(lastUser() ?? '', path, record)) ?? record)
      const reply = await calls.create(sent, {})
      if (!isAnswered(reply)) return reply
      this.unanswered = undefined
      if (isEqual(sent, record)) return reply
      if (!isOk(reply)) return this.make(calls, record) // what was wrong with it may be what was changed
      this.made = reply
    }
    const made = this.made
    if (!isOk(await calls.update({ ...record, id: createdId(made.data) }, {}))) return false
    this.made = undefined
    return made
  }
}
