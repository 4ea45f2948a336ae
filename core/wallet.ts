// What came in and went out of a member's balance, in fen, and of his points.

export interface WalletTransaction {
  id: number
  title: string
  /** Below 0 it went out. */
  price: number
  createTime: number
}
export interface WalletSummary {
  totalIncome: number
  totalExpense: number
}

export interface PointRecord {
  id: number
  title: string
  description: string
  /** Below 0 they were spent. */
  point: number
  createTime: number
}
