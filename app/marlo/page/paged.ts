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
  /** What stands on which page has changed: to go on from here would miss a row. */
  let hasMoved = false
  let latest = 0

  /** Answers `false` when it failed: then the page loads again as soon as it can. */
  async function load(pageNo: number) {
    const turn = ++latest
    asked = pageNo
    const isWhole = hasMoved || pageNo === 1
    state.value = 'loading'
    const wanted = isWhole ? { pageNo: 1, pageSize: pageNo * pageSize } : { pageNo, pageSize }
    const reply = await fetch(wanted).catch(error => {
      console.error('[list]', error)
    })
    if (turn !== latest) return true
    if (!reply || reply.code !== 0) {
      state.value = 'error'
      return false
    }
    const list = rowsOf(reply.data).map(record => clean(fieldsOf(record)))
    rows.value = isWhole ? list : [...rows.value, ...list]
    if (isWhole) {
      hasMoved = false
      asked = Math.max(1, Math.ceil(list.length / pageSize)) // the server gives no more than 200 at once
    }
    total.value = toNumber(fieldsOf(reply.data).total)
    state.value = list.length && rows.value.length < total.value ? 'more' : 'end'
    return true
  }

  const refresh = () => load(1)
  /** For another search or filter: what was found before goes at once. */
  function restart() {
    rows.value = []
    total.value = 0
    return refresh()
  }
  /** All that is on screen, as it is now: the user keeps his place. */
  function renew() {
    hasMoved = true
    return load(asked)
  }
  /** Shows at once what became of these rows. The next page comes with all before it. */
  function amend(changed: Row[]) {
    hasMoved = true
    rows.value = changed
    if (state.value === 'loading') void load(asked) // what is on its way may be older
  }
  /** The next page, or once more the one that failed. */
  async function more() {
    if (state.value === 'more') await load(asked + 1)
    else if (state.value === 'error') await load(asked)
  }
  onReachBottom(() => state.value === 'more' && more())
  return { rows, total, state, refresh, restart, renew, amend, more }
}
