/*
 * Serves one page of the caller's point bookings, narrowed by creation time and by the sign of the
 * amount, with each row's amount handed out as point.
 */
import type { PointRecord } from '#core/wallet'
import { sql } from '../database'
import { flag } from '../fields'
import { routes } from '../routes'
import { points } from '../shop/ledgers'
import { createdBetween, range } from '../shop/range'

export default routes('/member/point/record', {
  'GET /page': {
    query: { ...points.rows.asked, ...range, addStatus: flag.or(null) },
    run({ user, query: { 'createTime[0]': from, 'createTime[1]': to, addStatus, ...asked } }) {
      // Null leaves the sign open. True keeps amounts above zero and false keeps the rest, so -20
      // and 0 both come under false.
      const kind = addStatus === null ? sql`TRUE` : addStatus ? sql`amount > 0` : sql`amount <= 0`
      const { list, total } = points.rows.page(user, asked, sql`${createdBetween(user, from, to)} AND ${kind}`)
      return {
        list: list.map(
          ({ id, title, amount: point, createTime }): PointRecord => ({
            id,
            title,
            description: '',
            point,
            createTime,
          }),
        ),
        total,
      }
    },
  },
})
