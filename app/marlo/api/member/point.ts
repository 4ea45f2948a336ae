/*
 * Pages through the member's point records by the caller's own query.
 */
import { fields, get } from '../table'

export const MemberPointApi = {
  getPointRecordPage: get('/member/point/record/page', { query: fields }),
}

export default MemberPointApi
