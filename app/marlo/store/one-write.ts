import { createdId, type Envelope, type Fields, isOk } from '#core/value'
import { newId } from '@/marlo/helper/ids'
import { isAnswered } from '@/marlo/offline/delivery'
import type { CallOptions } from '@/marlo/request'

type Reply<Data = unknown> = Promise<Envelope<Data> | false>
type Call<Sent, Data = unknown> = (sent: Sent, options: CallOptions) => Reply<Data>

/**
 * The one write that a form makes, or a button such as "pay". Where its answer got lost the server may have taken it all
 * the same: sent again it has the same id, and counts once. Each form has its own, a sheet a new one at each opening.
 */
export class OneWrite {
  /** By this a record that devices keep is known until the server has named it: made again, it is the same one. */
  readonly tempId = newId('temp_')
  private unanswered: { sent: string; changeId: string; isChanged?: boolean } | undefined

  /** Something else than what was sent before, another code to join by say, is another write. */
  async send<Sent, Data>(call: Call<Sent, Data>, value: Sent) {
    const sent = JSON.stringify(value)
    if (!this.unanswered || this.unanswered.sent !== sent) this.unanswered = { sent, changeId: newId('change_') }
    const reply = await call(value, { changeId: this.unanswered.changeId })
    if (isAnswered(reply)) this.unanswered = undefined
    return reply
  }

  /**
   * Makes a record. Where a word was changed since its answer got lost, it first goes out as it was, and then as it is
   * now: that leaves one record, with the new word.
   */
  async make(calls: { create: Call<Fields>; update: Call<Fields> }, record: Fields): Reply {
    const before = this.unanswered
    if (before) before.isChanged ||= before.sent !== JSON.stringify(record)
    const isChanged = before?.isChanged === true
    const reply = await this.send(
      async (sent, options) => {
        const made = await calls.create(sent, options)
        if (!isChanged || !isOk(made)) return made
        return isOk(await calls.update({ ...record, id: createdId(made.data) }, {})) && made
      },
      before ? JSON.parse(before.sent) : record,
    )
    // what was wrong with it may be what was changed
    return isChanged && isAnswered(reply) && !isOk(reply) ? this.make(calls, record) : reply
  }
}
