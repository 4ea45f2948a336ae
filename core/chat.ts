// What a member and the shop write to each other, in one running conversation.
import type { MembersOrder } from './order'
import { type Fields, fieldsOf, parseJson, textOf } from './value'

export const ChatContentType = { TEXT: 1, IMAGE: 2, VOICE: 3, VIDEO: 4, SYSTEM: 5, PRODUCT: 10, ORDER: 11 } as const
export const ChatSenderType = { MEMBER: 1, ADMIN: 2 } as const

export interface KeFuMessage {
  id: number
  /** One of `ChatContentType`. */
  contentType: number
  /** A small record as JSON; only the shop's notes are plain text. */
  content: string
  /** One of `ChatSenderType`. */
  senderType: number
  /** The shop's picture. */
  senderAvatar: string
  /** Milliseconds; no two of a conversation have the same. */
  createTime: number
}

/** Goods that the member has looked at. */
export interface GoodsCard {
  spuId: number
  spuName: string
  picUrl: string
  price: number
  introduction: string
}

/** What its card shows of an order. The rest is nobody's business here: one code in it hands out the goods. */
export interface OrderCard {
  id: number
  no: string
  spuName: string
  picUrl: string
  /** Pieces. */
  productCount: number
  payPrice: number
}
export function orderCard({ id, no, productCount, payPrice, items }: MembersOrder): OrderCard {
  const { spuName = '', picUrl = '' } = items[0] ?? {}
  return { id, no, spuName, picUrl, productCount, payPrice }
}

/** The record that a message holds; nothing, where it holds plain text. */
export const contentOf = ({ content }: Pick<KeFuMessage, 'content'>): Fields => fieldsOf(parseJson(content))

/** What somebody typed. */
export const typedText = (message: Pick<KeFuMessage, 'content'>) => textOf(contentOf(message).text) || message.content

/** What the input takes. */
export const longestChatText = 500
