/*
 * Reads and writes period records and fetches the predictions, summaries and patterns drawn from
 * them. Options that several calls share are held in constants above the table, so the calls that
 * spread or take them keep the same parameters, defaults and reply types.
 */
import type { MoodPattern, PeriodSummary, PeriodTrends, SymptomPattern } from '#core/period-summary'
import type { Fields } from '#core/value'
import { del, fields, get, of, post, productApi, put } from '../table'

/**
 * Given unchanged to recordPeriod and createPeriod, which also share a route: the two are one call
 * under two names.
 */
const create = { body: fields, toast: '创建成功' }
/**
 * getSummary reads with these options and generateSummary posts with them, so both name the month
 * alike. The const assertion keeps the query names as literals instead of widening them to
 * string[].
 */
const summary = { query: ['year', 'month'], reply: of<PeriodSummary> } as const
/**
 * Without a months value the three trend calls ask for 6; { months: 3 } overrides that. The
 * parameter needs its own type because the function is written outside a get call, where nothing
 * would infer it.
 */
const lately = { query: ['months?'], sends: (given: Fields) => ({ months: 6, ...given }) } as const

export const PeriodApi = productApi({
  getPeriodList: get('/tallora/period/list', { query: fields, loading: '加载中...' }),
  getPeriodDetail: get('/tallora/period/detail?id=<id>'),
  recordPeriod: post('/tallora/period/create', create),
  createPeriod: post('/tallora/period/create', create),
  updatePeriod: put('/tallora/period/update', { body: fields, toast: '更新成功' }),
  deletePeriod: del('/tallora/period/delete?id=<id>', { toast: '删除成功' }),
  getPrediction: get('/tallora/period/prediction'),
  getFertileWindow: get('/tallora/period/fertile-window'),
  getSummary: get('/tallora/period/summary', summary),
  generateSummary: post('/tallora/period/generate-summary', { ...summary, outcome: false }),
  getSummaryList: get('/tallora/period/summary-list', { query: ['startDate?', 'endDate?'], loading: '加载中...' }),
  getPeriodTrends: get('/tallora/period/trends', { ...lately, reply: of<PeriodTrends> }),
  getSymptomPatterns: get('/tallora/period/symptom-patterns', { ...lately, reply: of<SymptomPattern[]> }),
  getMoodPatterns: get('/tallora/period/mood-patterns', { ...lately, reply: of<MoodPattern[]> }),
})

export default PeriodApi
