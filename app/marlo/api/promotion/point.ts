/*
 * Reads point activities by page, ids or single id. `$api.point` means these calls, not the
 * member's point records.
 */
import { fields, get } from '../table'

export const PointActivityApi = {
  getPointActivityPage: get('promotion/point-activity/page', { query: fields }),
  getPointActivityListByIds: get('/promotion/point-activity/list-by-ids', { query: ['ids'] }),
  getPointActivity: get('promotion/point-activity/get-detail', { query: ['id'] }),
}

export default PointActivityApi
