/*
 * Declares two groups of requests in one table, one for linking a bank and fetching its data, the
 * other for working through the review queue. Linking begins with `getAuthorizationUrl`, which
 * takes the bank and the address to return to; `handleAuthorizationCallback` then posts the fields
 * its caller hands over. Reads are GETs with their choice in the query, except that transactions
 * are fetched by a POST with a body. Queue entries are named by id, and approving, rejecting,
 * modifying and marking as duplicate each have a route of their own beside the general action
 * route.
 */
import { del, fields, get, post, productApi } from '../table'

/** The link to banks and payment services, and the entries that wait for a look after an import. */
export const BankApi = productApi({
  getAuthorizationUrl: get('/tallora/integration/bank/authorization-url', {
    query: ['bank', 'redirectUri'],
    loading: '加载中...',
  }),
  handleAuthorizationCallback: post('/tallora/integration/bank/authorization-callback', {
    body: fields,
    toast: '授权成功',
  }),
  getBankAccounts: get('/tallora/integration/bank/accounts', { query: ['bank'], loading: '加载中...' }),
  getAccountBalance: get('/tallora/integration/bank/account-balance', {
    query: ['bank', 'accountNo'],
    loading: '加载中...',
  }),
  getBankTransactions: post('/tallora/integration/bank/fetch-transactions', {
    body: fields,
    loading: '获取交易记录中...',
  }),
  syncTransactions: post('/tallora/integration/bank/sync', { body: fields, loading: '同步中...' }),
  syncAccountBalance: post('/tallora/integration/bank/sync-balance', {
    body: fields,
    loading: '同步中...',
    toast: '同步成功',
  }),
  refreshAccessToken: post('/tallora/integration/bank/refresh-token', { body: ['bank'], loading: '刷新中...' }),
  validateConfig: get('/tallora/integration/bank/validate-config', { query: ['bank'], loading: '验证中...' }),
  getSupportedBanks: get('/tallora/integration/bank/supported-banks', { loading: '加载中...' }),
  disconnectBank: post('/tallora/integration/bank/disconnect', {
    body: ['bank'],
    loading: '解除绑定中...',
    toast: '已解除绑定',
  }),
  getReviewQueueList: get('/tallora/account/review-queue/list', { loading: '加载中...' }),
  getPendingReviews: get('/tallora/account/review-queue/pending', { loading: '加载中...' }),
  getReviewQueueByStatus: get('/tallora/account/review-queue/list-by-status', {
    query: ['status'],
    loading: '加载中...',
  }),
  getReviewQueueByType: get('/tallora/account/review-queue/list-by-type', {
    query: ['reviewType'],
    loading: '加载中...',
  }),
  getReviewQueueByTypeAndStatus: get('/tallora/account/review-queue/list-by-type-and-status', {
    query: ['reviewType', 'status'],
    loading: '加载中...',
  }),
  getReviewQueueItem: get('/tallora/account/review-queue/get', { query: ['id'], loading: '加载中...' }),
  handleReviewAction: post('/tallora/account/review-queue/action', {
    body: fields,
    loading: '处理中...',
    toast: '操作成功',
  }),
  approveReviewItem: post('/tallora/account/review-queue/approve', {
    body: ['id', 'notes'],
    loading: '处理中...',
    toast: '已批准',
  }),
  rejectReviewItem: post('/tallora/account/review-queue/reject', {
    body: ['id', 'notes'],
    loading: '处理中...',
    toast: '已忽略',
  }),
  modifyReviewItem: post('/tallora/account/review-queue/modify', {
    body: ['id', 'userCategoryId', 'notes'],
    loading: '处理中...',
    toast: '已修改',
  }),
  markAsDuplicate: post('/tallora/account/review-queue/mark-duplicate', {
    body: ['id', 'notes'],
    loading: '处理中...',
    toast: '已标记为重复',
  }),
  deleteReviewQueueItem: del('/tallora/account/review-queue/delete', {
    body: ['id'],
    loading: '删除中...',
    toast: '已删除',
  }),
  getPendingReviewsCount: get('/tallora/account/review-queue/pending-count'),
  getPendingReviewsCountByType: get('/tallora/account/review-queue/pending-count-by-type', { query: ['reviewType'] }),
})

export default BankApi
