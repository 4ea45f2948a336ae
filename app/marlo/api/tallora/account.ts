/*
 * Keeps the books of a signed-in user through the server. `productApi` marks the finished table's
 * endpoints as needing a session, and each call reads that mark when it is made. `setBudget` and
 * the export aside, the entries are plain table calls whose path ids come first among the
 * arguments.
 */
import type { Envelope, Fields } from '#core/value'
import { isRecord } from '#core/value'
import type { CallOptions } from '@/marlo/request'
import { del, fields, get, post, productApi, put } from '../table'
import { ExportApi } from './export'

/**
 * Shared by `createAccount` and `addAccount`, two names for the same request.
 */
const create = { body: fields, toast: '记账成功' }

/** A report is asked for by year and month, or by a query in place of the year. */
const monthly = {
  query: ['year', 'month?'],
  // `getMonthlyReport(2026, 3)` sends that year and month; `getMonthlyReport({ year: 2026, month:
  // 3 })` sends the record itself, and a month given beside a record is dropped.
  sends: ({ year, month }: Fields) => (isRecord(year) ? year : { year, month }),
  loading: '加载中...',
} as const

/** Entries, reports, budgets, categories and wallets. */
export const AccountApi = productApi({
  getAccountList: get('/tallora/account/list', { query: fields, loading: '加载中...' }),
  getAccountDetail: get('/tallora/account/detail?id=<id>'),
  createAccount: post('/tallora/account/create', create),
  addAccount: post('/tallora/account/create', create),
  updateAccount: put('/tallora/account/update', { body: fields, toast: '更新成功' }),
  deleteAccount: del('/tallora/account/delete?id=<id>', { toast: '删除成功' }),
  getMonthlyReport: get('/tallora/account/report/monthly', monthly),
  getBudgetExecution: get('/tallora/account/report/budget', monthly),
  getBudget: get('/tallora/account/budget/get?id=<id>'),
  createBudget: post('/tallora/account/budget/create', { body: fields, toast: '创建成功' }),
  updateBudget: put('/tallora/account/budget/update', { body: fields, toast: '更新成功' }),
  // Updates a budget that has an id and creates one otherwise; an id of 0 counts as none. It has
  // no endpoint, so `productApi` passes it over and the chosen call brings the sign-in rule. The
  // return type is written out because the table refers to itself here and TypeScript couldn't
  // infer it.
  setBudget(budget: Fields, options?: CallOptions): Promise<Envelope | false> {
    return budget.id ? AccountApi.updateBudget(budget, options) : AccountApi.createBudget(budget, options)
  },
  deleteBudget: del('/tallora/account/budget/delete?id=<id>', { toast: '删除成功' }),
  getBudgetList: get('/tallora/account/budget/list', { query: fields, loading: '加载中...' }),
  getAllBudgets: get('/tallora/account/budget/all', { loading: '加载中...' }),
  getOverBudgets: get('/tallora/account/budget/over-budget-list'),
  getNearBudgetLimit: get('/tallora/account/budget/near-limit-list', {
    query: ['threshold?'],
    // The default comes first so that the caller's value wins: no argument sends 80,
    // `getNearBudgetLimit(90)` sends 90.
    sends: given => ({ threshold: 80, ...given }),
  }),
  checkBudgetStatus: get('/tallora/account/budget/over-budget-list'),
  getBudgetsByCategory: get('/tallora/account/budget/category', { query: ['categoryId'] }),
  getCategoryList: get('/tallora/category/list', { query: fields, loading: '加载中...' }),
  getCategoryDetail: get('/tallora/account/category/get?id=<id>'),
  createCategory: post('/tallora/account/category/create', { body: fields, toast: '创建成功' }),
  updateCategory: put('/tallora/account/category/update', { body: fields, toast: '更新成功' }),
  deleteCategory: del('/tallora/account/category/delete?id=<id>', { toast: '删除成功' }),
  getWalletList: get('/tallora/wallet/list', { query: fields, loading: '加载中...' }),
  getWalletDetail: get('/tallora/wallet/detail?id=<id>'),
  createWallet: post('/tallora/wallet/create', { body: fields, toast: '创建成功' }),
  updateWallet: put('/tallora/wallet/update', { body: fields, toast: '更新成功' }),
  deleteWallet: del('/tallora/wallet/delete?id=<id>', { toast: '删除成功' }),
  exportAccount: ExportApi.exportAccounts,
})

export default AccountApi
