import { reactive, ref, shallowRef } from 'vue'
import type { Day } from '#core/date'
import type { Envelope, Fields } from '#core/value'
import type { Tone } from '@/marlo/components/m-badge/tone'
import { today } from '@/marlo/helper/today'
import { usePagedList } from './paged'

type Days = readonly [first: Day, last: Day]
/** The first and the last second of these days, as the server takes them. */
export const momentsOf = ([first, last]: Days) => [`${first} 00:00:00`, `${last} 23:59:59`]

interface Entry {
  id: number
  title: string
  createTime: number
  amount: string
  isIncome: boolean
  /** A word on it, why it was refused say. */
  note?: string
  /** How far it is. */
  status?: { text: string; tone: Tone }
}
interface Ledger<Row> {
  pageSize: number
  /** `way` is the place of the tab that is shown. */
  ask(query: Fields, way: number): Promise<Envelope | false>
  entry(row: Row, way: number): Entry
  way?: number
}

/** What somebody got and gave within some days, at first today; <m-ledger :ledger="ledger"> draws it. */
export function useLedger<Row>({ pageSize, ask, entry, way: firstWay = 0 }: Ledger<Row>) {
  const days = shallowRef<Days>([today.value, today.value])
  const way = ref(firstWay)
  const { rows, state, restart, renew, more } = usePagedList(
    page => {
      const [first, last] = momentsOf(days.value)
      return ask({ ...page, 'createTime[0]': first, 'createTime[1]': last }, way.value)
    },
    record => entry(record as unknown as Row, way.value),
    { pageSize },
  )
  function choose(next: { days?: Days; way?: number }) {
    days.value = next.days ?? days.value
    way.value = next.way ?? way.value
    return restart()
  }
  return reactive({ days, way, rows, state, choose, renew, more })
}
