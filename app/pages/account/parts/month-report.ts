import { accountType, type CategoryShare } from '#core/account'
import { endOfMonth, type Month } from '#core/month'
import { type Fields, fieldsOf, isOk, rowsOf, textOf, toNumber } from '#core/value'
import { AccountApi } from '@/marlo/api/tallora/account'

const shareOf = ({ category, amount, percent }: Fields): CategoryShare => ({
  category: textOf(category),
  amount: toNumber(amount),
  percent: toNumber(percent),
})

/** The page itself tells how far it is, and the user may go on to another month meanwhile. */
const quiet = { isKept: true, isUncovered: true }

/** What the server counts of a month; nothing, when part of it could not be had. */
export async function monthReport(month: Month) {
  const days = { startDate: `${month}-01`, endDate: endOfMonth(month) }
  const replies = await Promise.all([
    AccountApi.getAccountStats(days, quiet),
    AccountApi.getCategoryStats({ type: accountType.expense, ...days }, quiet),
    AccountApi.getCategoryStats({ type: accountType.income, ...days }, quiet),
  ])
  if (!replies.every(isOk)) return undefined
  const [sums, expenses, incomes] = replies.map(reply => reply && reply.data)
  const { totalIncome, totalExpense, netIncome } = fieldsOf(sums)
  const [income, expense] = [toNumber(totalIncome), toNumber(totalExpense)]
  const shares = (data: unknown) => rowsOf(data).map(share => shareOf(fieldsOf(share)))
  return {
    income,
    expense,
    balance: toNumber(netIncome ?? undefined, income - expense),
    expenses: shares(expenses),
    incomes: shares(incomes),
  }
}
export type MonthReport = NonNullable<Awaited<ReturnType<typeof monthReport>>>
