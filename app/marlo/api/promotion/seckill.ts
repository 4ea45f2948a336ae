/*
 * Reads flash sales: their configured sessions, the activity running now, and activities by page,
 * ids or single id. None of it needs a signed-in user.
 */
import { fields, get } from '../table'

export const SeckillApi = {
  getSeckillConfigList: get('promotion/seckill-config/list'),
  getNowSeckillActivity: get('promotion/seckill-activity/get-now'),
  getSeckillActivityPage: get('promotion/seckill-activity/page', { query: fields }),
  getSeckillActivityListByIds: get('/promotion/seckill-activity/list-by-ids', { query: ['ids'] }),
  getSeckillActivity: get('promotion/seckill-activity/get-detail', { query: ['id'] }),
}

export default SeckillApi
