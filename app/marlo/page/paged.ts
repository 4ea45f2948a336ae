import type { Ref } from 'vue'
import { ref } from 'vue'
import type { Envelope, Fields } from '#core/value'
import { fieldsOf, rowsOf, toNumber } from '#core/value'
import { onReachBottom } from '@/phone/hooks'

// a type, not an interface: calls take it as an open record
type PageQuery = { pageNo: number; pageSize: number }

/**
 * A list that grows as the user scrolls. It asks for nothing by itself: the page calls `refresh` when it opens.
 * An answer that comes after a newer question is dropped.
 *
 *   usePagedList(page => MemoApi.getMemoList({ ...filter, ...page }), normalizeMemo)
 */
export function usePagedList<Row>(
  fetch: (page: PageQuery) => Promise<Envelope | false>,
  clean: (record: Fields) => Row,
  { pageSize = 10 } = {},
) {
  const rows = ref([]) as Ref<Row[]>
  const total = ref(0)
  /** `more` and `end`: whether there are further pages. */
  const state = ref<'loading' | 'more' | 'end' | 'error'>('loading')
  let asked = 1
  let latest = 0

  async function load(pageNo: number) {
    const turn = ++latest
    asked = pageNo
    state.value = 'loading'
    const reply = await fetch({ pageNo, pageSize }).catch(error => {
      console.error('[list]', error)
    })
    if (turn !== latest) return
    if (!reply || reply.code !== 0) {
      state.value = 'error'
      return
    }
    const list = rowsOf(reply.data).map(record => clean(fieldsOf(record)))
    rows.value = pageNo === 1 ? list : [...rows.value, ...list]
    total.value = toNumber(fieldsOf(reply.data).total)
    state.value = list.length && rows.value.length < total.value ? 'more' : 'end'
  }

  const refresh = () => load(1)
  /** For another search or filter: what was found before goes at once. */
  function restart() {
    rows.value = []
    total.value = 0
    return refresh()
  }
  /** The next page, or once more the one that failed. */
  async function more() {
    if (state.value === 'more') await load(asked + 1)
    else if (state.value === 'error') await load(asked)
  }
  onReachBottom(() => state.value === 'more' && more())
  return { rows, total, state, refresh, restart, more }
}
