// Customer service: one running conversation between each member and the shop.
import { ChatContentType, ChatSenderType, type KeFuMessage } from '#core/chat'
import { sql } from '../database'
import { flag, oneOf, text, whole, within } from '../fields'
import type { Owner } from '../owner'
import { records } from '../records'
import { routes } from '../routes'
import { sendMessage } from '../sockets'

const { TEXT, IMAGE, PRODUCT, ORDER } = ChatContentType
const sent = { contentType: oneOf(TEXT, IMAGE, PRODUCT, ORDER), content: text(4000).named('消息').required }

export const chatMessages = records(
  'chatMessage',
  {
    ...sent,
    senderType: whole,
    /** By the server's clock, in milliseconds. */
    time: whole,
    /** The shop has seen it. */
    isRead: flag,
  },
  { backup: false, index: ['time'], order: sql`time DESC` },
)
type Message = ReturnType<typeof chatMessages.get>

const shown = ({ id, contentType, content, senderType, time }: Message): KeFuMessage => ({
  ...{ id, contentType, content, senderType },
  senderAvatar: senderType === ChatSenderType.ADMIN ? '/static/img/shop/tools/service.png' : '',
  createTime: time,
})

/** Adds to a member's conversation. Each message is later than the one before: an older page begins at a time. */
export function say(member: Owner, at: number, message: Pick<KeFuMessage, 'contentType' | 'content' | 'senderType'>) {
  const { time = 0 } = chatMessages.first(member) ?? {}
  const id = chatMessages.create(member, { ...message, time: Math.max(at, time + 1) } as Message)
  sendMessage(member, 'kefu_message_type', shown(chatMessages.get(member, id)))
  return id
}

export default routes('/promotion/kefu-message', {
  'GET /list': {
    query: { limit: within(1, 100).or(20), createTime: whole },
    run: ({ user, query: { limit, createTime } }) =>
      chatMessages.find(user, createTime ? sql`time <= ${createTime}` : {}, { limit }).map(shown),
  },
  'POST /send': {
    body: sent,
    run: ({ user, house, body }) => say(user, house.at, { ...body, senderType: ChatSenderType.MEMBER }),
  },
})
