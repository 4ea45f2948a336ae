import { ref, shallowRef } from 'vue'
import type { KeFuMessage } from '#core/chat'
import { isOk, rowsOf } from '#core/value'
import { KeFuApi } from '@/marlo/api/promotion/kefu'

export const pageSize = 20

/** The conversation as far as it is on the device, the newest message first and without a gap. */
export function useMessages() {
  const rows = shallowRef<KeFuMessage[]>([])
  /** Of the older messages. */
  const state = ref<'loading' | 'more' | 'end' | 'error'>('loading')
  let latest = 0

  async function ask(createTime?: number) {
    const query = { limit: pageSize, ...(createTime && { createTime }) }
    const reply = await KeFuApi.getKefuMessageList(query, { isUncovered: true, isKept: true })
    return isOk(reply) && (rowsOf(reply.data) as KeFuMessage[])
  }

  /** Loads the newest. Answers whether they came. */
  async function renew() {
    const turn = ++latest
    const list = await ask()
    if (turn !== latest) return true
    if (!list) return false
    const [newest, oldest] = [list[0]?.id ?? 0, list.at(-1)?.id ?? 0]
    const told = rows.value.filter(({ id }) => id > newest)
    // where more than a page came meanwhile, what is known no longer joins on: it is loaded again as the user gets there
    const joins = rows.value.some(({ id }) => id === oldest)
    const older = joins ? rows.value.filter(({ id }) => id < oldest) : []
    rows.value = [...told, ...list, ...older]
    if (!older.length) state.value = list.length < pageSize ? 'end' : 'more'
    return true
  }

  /** The next page of older ones, or once more the one that failed. */
  async function more() {
    const from = rows.value.at(-1)
    if (!from || state.value === 'loading' || state.value === 'end') return
    state.value = 'loading'
    const list = await ask(from.createTime)
    if (rows.value.at(-1)?.id !== from.id) return
    state.value = list ? (list.length < pageSize ? 'end' : 'more') : 'error'
    if (!list) return
    rows.value = [...rows.value, ...list.filter(({ id }) => id < from.id)]
  }

  /** One that the server has told by itself. What is older than the newest here is known, or lies on an older page. */
  function add(message: KeFuMessage) {
    const [newest] = rows.value
    if (newest ? message.id > newest.id : state.value === 'end') rows.value = [message, ...rows.value]
  }
  return { rows, state, renew, more, add }
}
