/*
 * Holds imported transactions until the user decides on them. Both decisions go through decide,
 * which lets an item leave the pending state once; approving then also books it as an entry, while
 * rejecting just records the choice. The lists and counts read the same records by status or type.
 */
import { entryType } from '#core/accountCategory'
import { reviewAction, reviewStatus } from '#core/accountReview'
import { sql } from '../database'
import { dateTime, id, list, oneOf, text, whole, within, yuan } from '../fields'
import type { Owner } from '../owner'
import { records } from '../records'
import { refuse } from '../refusal'
import { routes } from '../routes'
import { bookEntry } from './account'

const { pending, approved, rejected } = reviewStatus

/** What an import from a bank brought and couldn't settle by itself. Nothing else writes here. */
const reviews = records(
  'accountReview',
  {
    reviewType: within(1, 5),
    status: oneOf(...Object.values(reviewStatus)),
    type: entryType,
    amount: yuan,
    description: text(500),
    merchant: text(200),
    transactionTime: dateTime,
    suggestedCategoryName: text(50),
    confidenceScore: whole,
    reason: text(500),
    duplicateCandidateIds: list(id, 100),
    userAction: whole,
    notes: text(500),
    reviewedAt: dateTime,
  },
  { backup: false, filters: ['status', 'reviewType'], index: ['status'], order: sql`id DESC` },
)

/** An item is decided once. */
function decide(user: Owner, { id, notes }: { id: number; notes: string }, status: number, userAction: number) {
  // Looks among this user's items, so a stranger's id ends here with the message that there is no
  // such record.
  const item = reviews.get(user, id)
  // refuse has to throw: otherwise the update below would overwrite the first decision.
  if (item.status !== pending) refuse('这笔交易已经处理过了')
  return reviews.update(user, id, { status, userAction, notes, reviewedAt: user.now } as Partial<typeof item>)
}

const decision = { id, notes: text(500).named('备注') }
/**
 * Queries reuse the record's own fields, so they accept the same range and states as the items
 * themselves.
 */
const { status, reviewType } = reviews.fields

export default routes('/tallora/account/review-queue', {
  'GET /list': { run: ({ user }) => reviews.each(user) },
  'GET /list-by-status': { query: { status }, run: ({ user, query }) => reviews.each(user, query) },
  'GET /list-by-type': { query: { reviewType }, run: ({ user, query }) => reviews.each(user, query) },
  'GET /pending-count': { run: ({ user }) => reviews.count(user, { status: pending }) },
  'GET /pending-count-by-type': {
    query: { reviewType },
    // pending stands last, so nothing in the query can replace it.
    run: ({ user, query }) => reviews.count(user, { ...query, status: pending }),
  },
  'POST /approve': {
    body: decision,
    run: ({ user, body }) => {
      // Comes before the booking: a second approval is refused here and can't book the amount
      // twice. An empty description gives way to the merchant, and 2027-01-30T12:00:00 is booked
      // on 2027-01-30; without a time, bookEntry takes today.
      const item = decide(user, body, approved, reviewAction.accepted)
      bookEntry(user, {
        type: item.type,
        amount: item.amount,
        categoryName: item.suggestedCategoryName,
        remark: item.description || item.merchant,
        accountDate: item.transactionTime?.slice(0, 10) ?? null,
      })
      return true
    },
  },
  'POST /reject': {
    body: decision,
    // The updated item becomes a plain true, the same answer as for an approval.
    run: ({ user, body }) => !!decide(user, body, rejected, reviewAction.ignored),
  },
})
