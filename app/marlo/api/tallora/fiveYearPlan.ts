import { del, fields, get, post, productApi, put } from '../table'

export const FiveYearPlanApi = productApi({
  getFiveYearPlanList: get('/tallora/plan/five-year/list', { query: fields }),
  getFiveYearPlanDetail: get('/tallora/plan/five-year/detail?id=<id>'),
  createFiveYearPlan: post('/tallora/plan/five-year/create', { body: fields }),
  updateFiveYearPlan: put('/tallora/plan/five-year/update', { body: fields }),
  deleteFiveYearPlan: del('/tallora/plan/five-year/delete?id=<id>'),
})

export default FiveYearPlanApi
