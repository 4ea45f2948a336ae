/*
 * Gives imported transactions that await a decision one fixed shape, and turns their numeric codes
 * into words for display. `normalizeReview` makes a `ReviewItem` from whatever record comes in;
 * the three functions at the end take such an item and look its code up in a table, with a
 * fallback for codes that the table lacks.
 */
import type { DateTime } from './date'
import { toDateTimeString } from './date'
import { fieldsOf, type Id, idOf, joinList, lookUp, textOf, toNumber } from './value'

/**
 * `statuses` below is keyed by the same numbers, so both change together. Pending is 0: compare
 * with it, as a bare truth test would miss it.
 */
export const reviewStatus = { pending: 0, approved: 1, rejected: 2, modified: 3 } as const
/**
 * These numbers are the keys of `decisions`.
 */
export const reviewAction = { accepted: 1, recategorised: 2, ignored: 3, duplicate: 4 } as const

/** A transaction from an import that waits for a decision. */
export interface ReviewItem {
  id: Id
  reviewType: number
  status: number
  /** Yuan. */
  amount: number
  description: string
  merchant: string
  transactionTime: DateTime
  suggestedCategoryName: string
  /** Percent. */
  confidenceScore: number
  reason: string
  /**
   * One joined text, even where the record brings a list.
   */
  duplicateCandidateIds: string
  userAction: number
  reviewedAt: DateTime
}

export function normalizeReview(value?: unknown): ReviewItem {
  const record = fieldsOf(value)
  // Only the fields named here are carried over from the record.
  return {
    id: idOf(record.id),
    reviewType: toNumber(record.reviewType),
    status: toNumber(record.status),
    amount: toNumber(record.amount),
    description: textOf(record.description),
    merchant: textOf(record.merchant),
    transactionTime: toDateTimeString(record.transactionTime),
    suggestedCategoryName: textOf(record.suggestedCategoryName),
    confidenceScore: toNumber(record.confidenceScore),
    reason: textOf(record.reason),
    duplicateCandidateIds: joinList(record.duplicateCandidateIds),
    userAction: toNumber(record.userAction),
    reviewedAt: toDateTimeString(record.reviewedAt),
  }
}

const types = {
  1: { name: '分类不明确', icon: '❓' },
  2: { name: '疑似重复', icon: '🔍' },
  3: { name: '金额异常', icon: '💰' },
  4: { name: '描述缺失', icon: '📝' },
  5: { name: '其他', icon: '⚠️' },
}
export const reviewTypeOf = ({ reviewType }: ReviewItem) => lookUp(types, reviewType) ?? { name: '未知', icon: '📋' }

const statuses = { 0: '待审核', 1: '已批准', 2: '已拒绝', 3: '已修改' }
export const reviewStatusName = ({ status }: ReviewItem) => lookUp(statuses, status) ?? '未知'

const decisions = { 1: '✓ 已采纳建议', 2: '✏️ 已修改分类', 3: '✕ 已忽略交易', 4: '🔍 已标记为重复' }
/**
 * 4 reads as '🔍 已标记为重复', while a code outside 1 to 4 reads as '已处理'.
 */
export const reviewDecision = ({ userAction }: ReviewItem) => lookUp(decisions, userAction) ?? '已处理'
