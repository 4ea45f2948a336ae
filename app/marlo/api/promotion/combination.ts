/*
 * Reads group-buying activities and the records of groups, by page or single id, and a summary of
 * them. `getHeadCombinationRecordList` takes activity, status and count in that order, and leaves
 * out of the query whichever is undefined.
 */
import { fields, get } from '../table'

export const CombinationApi = {
  getCombinationActivityPage: get('/promotion/combination-activity/page', { query: fields }),
  getCombinationActivity: get('/promotion/combination-activity/get-detail', { query: ['id'] }),
  getCombinationActivityListByIds: get('/promotion/combination-activity/list-by-ids', { query: ['ids'] }),
  getHeadCombinationRecordList: get('/promotion/combination-record/get-head-list', {
    query: ['activityId', 'status', 'count'],
  }),
  getCombinationRecordPage: get('/promotion/combination-record/page', { query: fields }),
  getCombinationRecordDetail: get('/promotion/combination-record/get-detail', { query: ['id'] }),
  getCombinationRecordSummary: get('/promotion/combination-record/get-summary'),
}

export default CombinationApi
