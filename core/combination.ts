// Buying as a group: so many people get the goods cheaper together. Amounts are fen, times milliseconds.
import type { Times } from './activity'

export interface CombinationActivity extends Times {
  id: number
  name: string
  spuId: number
  /** 0 is open, 1 ended by the shop: groups that are open run on. */
  status: number
  /** So many people make a group. */
  userSize: number
  products: { skuId: number; combinationPrice: number }[]
}

export const groupStatus = { waiting: 0, complete: 1, failed: 2 } as const
export const groupHours = 24

/** A group, as whoever is in it, or looks at it, is told of it: in the name of the one who leads it. */
export interface CombinationRecord {
  /** The group's, for all who are in it. */
  id: number
  activityId: number
  spuName: string
  picUrl: string
  combinationPrice: number
  userSize: number
  userCount: number
  /** One of `groupStatus`. */
  status: number
  expireTime: number
  nickname: string
  avatar: string
  /** Of the one who asks, where he is in it. */
  orderId?: number
}

export interface CombinationRecordDetail {
  headRecord: CombinationRecord
  /** The others. */
  memberRecords: { id: number; avatar: string; is_leader?: number }[]
  orderId?: number
}

export interface CombinationRecordSummary {
  /** Of the latest people. */
  avatars: string[]
  userCount: number
}
