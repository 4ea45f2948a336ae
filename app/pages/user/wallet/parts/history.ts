// What came in and went out within some days.
import { ref, watch } from 'vue'
import type { Day } from '#core/date'
import type { Envelope, Fields } from '#core/value'
import { today } from '@/marlo/helper/today'
import { usePagedList } from '@/marlo/page/paged'

export type Days = readonly [first: Day, last: Day]
/** The first and the last second of these days, as the server takes them. */
export const momentsOf = ([first, last]: Days) => [`${first} 00:00:00`, `${last} 23:59:59`]

/** All of it, what came in, or what went out. */
export const ways = [{ name: '全部' }, { name: '收入' }, { name: '支出' }]

/** It opens on today. */
export function useHistory<Row>(ask: (asked: Fields, way: number) => Promise<Envelope | false>, pageSize: number) {
  const days = ref<Days>([today.value, today.value])
  const way = ref(0)
  const list = usePagedList(
    page => {
      const [first, last] = momentsOf(days.value)
      return ask({ ...page, 'createTime[0]': first, 'createTime[1]': last }, way.value)
    },
    record => record as unknown as Row,
    { pageSize },
  )
  watch([days, way], () => list.restart())
  return { days, way, ...list }
}
