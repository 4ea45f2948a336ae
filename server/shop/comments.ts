// What buyers say of the goods that they have got, and what the shop answers.
import { lacksComment, orderStatus } from '#core/order'
import { flag, id, list, text, type Values, within } from '../fields'
import { ownUploads } from '../files'
import { comments } from '../modules/comment'
import { notice } from '../modules/notification'
import type { Owner } from '../owner'
import { refuse } from '../refusal'
import { memberOf } from '../valued'
import { listen } from './events'
import { orderItems, orderOf, orders } from './orders'

const stars = within(1, 5).or(5)

/** What a buyer sends. */
export const said = {
  orderItemId: id,
  descriptionScores: stars.named('商品质量'),
  benefitScores: stars.named('服务态度'),
  content: text(500).named('评价'),
  picUrls: list(text(200), 9).named('图片'),
  anonymous: flag,
}

/**
 * Looks up the item among the member's own, then claims it, and only then writes the comment and
 * brings the order up to date.
 */
export function commentOn(member: Owner, { orderItemId, ...words }: Values<typeof said>) {
  const { orderId, spuId } = orderItems.get(member, orderItemId)
  if (orders.get(member, orderId).status !== orderStatus.completed) refuse('确认收货后才能评价')
  const isOpen = { isRefunded: false, commentStatus: false }
  // Moves the item only while it is neither refunded nor commented on. Of two comments sent at
  // once the second finds nothing to move and is refused, before anything is created.
  orderItems.move(member, orderItemId, isOpen, { commentStatus: true }) ?? refuse('这件商品已评价或已退款')
  comments.create(member, {
    spuId,
    scores: Math.round((words.descriptionScores + words.benefitScores) / 2),
    content: words.content,
    picUrls: ownUploads(member, words.picUrls),
    isAnonymous: words.anonymous,
  })
  countComments(member, orderId)
}

/**
 * The order counts as commented on once none of its items lacks a comment.
 */
function countComments(member: Owner, orderId: number) {
  const { items } = orderOf(member, orderId)
  const commentStatus = !items.some(lacksComment)
  orders.move(member, orderId, {}, { commentStatus })
}
// A refunded item may have been the last one still waiting for a comment, so the order is counted
// again.
listen('comment', { itemRefunded: (member, { id }) => countComments(member, id) })

/**
 * The shop finds a comment by its id alone, but changes to it go through its writer, whom this
 * returns.
 */
function writerOf(house: Owner, id: number) {
  const { userId = 0 } = comments.first({ reader: house }, { id }) ?? refuse(`没有评价 ${id}`)
  return memberOf(house, userId)
}
export const replyTo = (house: Owner, id: number, replyContent: string) =>
  void comments.update(writerOf(house, id), id, { replyContent, replyTime: house.at })

/** Nobody sees it any more, and its writer hears why. */
export function hide(house: Owner, id: number, reason: string) {
  const writer = writerOf(house, id)
  // The update answers with the comment, so the notice can quote to the writer what he wrote.
  const { content } = comments.update(writer, id, { isHidden: true })
  notice(house, writer.id, { type: 'SYSTEM', title: '你的评价已停止公开', content: `${reason}。你写的是：${content}` })
}
