/*
 * Loads a ranking page by page for the chosen period, along with the user's own place in it. The
 * first page fixes the time range and starts the request for the place; later pages reuse that
 * range, so the whole list covers one period.
 */
import { ref } from 'vue'
import type { BrokerageUserRank } from '#core/commission'
import { type Envelope, type Fields, isOk, toNumber } from '#core/value'
import { helper } from '@/marlo/helper'
import { thisMonthRange, thisWeekRange } from '@/marlo/helper/range'
import { useGuardedPage } from '@/marlo/page/guarded'
import { usePagedList } from '@/marlo/page/paged'

type Call = (query: Fields) => Promise<Envelope | false>

/**
 * The tab's index picks from both arrays, so their order must agree.
 */
const ranges = [thisWeekRange, thisMonthRange]
export const tabs = [{ name: '周排行' }, { name: '月排行' }]

/** Who is first this week, or this month, and where one stands oneself: 0 is nowhere. */
export function useRanking(call: Call, findPlace?: Call) {
  const tab = ref(0)
  const place = ref<number>()
  let times: string[] = []

  async function loadPlace() {
    // Each first page makes a new array, so comparing by identity drops a place that was asked for
    // an earlier range.
    const asked = times
    const reply = await findPlace?.({ times })
    if (isOk(reply) && asked === times) place.value = toNumber(reply.data)
  }
  const list = usePagedList(
    async page => {
      if (page.pageNo === 1) {
        times = ranges[tab.value]!().map(moment => helper.timeFormat(moment, 'yyyy-mm-dd hh:MM:ss'))
        void loadPlace()
      }
      return call({ ...page, 'times[0]': times[0], 'times[1]': times[1] })
    },
    record => record as unknown as BrokerageUserRank,
  )
  useGuardedPage(list.refresh, { freshFor: Infinity })

  function show(index: number) {
    tab.value = index
    void list.restart()
  }
  return { ...list, tab, show, place }
}
