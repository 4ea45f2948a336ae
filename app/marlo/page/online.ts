import { shallowRef } from 'vue'
import { type Envelope, isOk } from '#core/value'
import { isAnswered } from '@/marlo/offline/delivery'
import type { CallOptions } from '@/marlo/request'
import { type Guarded, useGuardedPage } from './guarded'

/**
 * A page of one record that only the server has. `record` is missing until the server has told it, and null where the
 * server says that there is none. With `useOpenPage` it is for everybody.
 *
 *   const { record: order, state, reload } = useOnlineRecord<Order>(how => OrderApi.getOrder(id, how))
 */
export function useOnlineRecord<Item extends object>(
  ask: (how: CallOptions) => Promise<Envelope | false>,
  guarded: Guarded = {},
  usePage: typeof useGuardedPage = useGuardedPage,
) {
  const record = shallowRef<Item | null>()
  let latest = 0
  const page = usePage(async () => {
    const turn = ++latest
    const reply = await ask({ isUncovered: true, isKept: true })
    if (turn !== latest) return true
    if (!isAnswered(reply)) return false
    record.value = isOk(reply) ? (reply.data as Item) : null
  }, guarded)
  return { record, ...page }
}
