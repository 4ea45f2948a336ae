import { refuse } from '../refusal'
import { routes } from '../routes'

/** What the goods page asks for beside its goods. The shop has no coupons yet. */
export default routes('/promotion', {
  'GET /coupon-template/list': { open: true, run: () => [] },
  'GET /reward-activity/get': { open: true, run: () => null },
  'POST /coupon/take': { run: () => refuse('没有这张优惠券') },
})
