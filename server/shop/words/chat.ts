/*
 * Lets the shop list its conversations with members, read one and answer it. The listing runs SQL
 * over chatMessage, one row for each owner, and takes the last message of each through
 * chatMessages. Both chat and answer pass through read first, which refuses an unknown
 * conversation and marks what the member wrote as read. What waits is the same listing narrowed to
 * unread messages, so a conversation leaves it once it is read or answered.
 */
import { ChatContentType, ChatSenderType, contentOf, type KeFuMessage, typedText } from '#core/chat'
import { textOf } from '#core/value'
import { localTime } from '#core/zone'
import { type Sql, sql } from '../../database'
import { person } from '../../member/users'
import { chatMessages, say } from '../../modules/chat'
import { notice } from '../../modules/notification'
import type { Owner } from '../../owner'
import { refuse } from '../../refusal'
import { sendMessage } from '../../sockets'
import { memberOf } from '../../valued'
import { linkTo } from '../links'
import type { Words } from '../words'

const { TEXT, IMAGE, PRODUCT, ORDER } = ChatContentType
const { MEMBER, ADMIN } = ChatSenderType
/**
 * Chooses the conversations that wait and also the rows that read marks, so the shop's own
 * messages are neither counted nor changed.
 */
const unread = sql`senderType = ${MEMBER} AND NOT isRead`
/** Messages, and conversations, that are printed at once. */
const most = 50

type Message = Pick<KeFuMessage, 'contentType' | 'content' | 'senderType'> & { time: number }

function inWords(house: Owner, message: Message) {
  const { picUrl, spuName, spuId, no } = contentOf(message)
  // Without a picUrl in the content, the raw content itself is taken as the picture's address.
  if (message.contentType === IMAGE) return `[图片] ${linkTo(house, textOf(picUrl) || message.content)}`
  if (message.contentType === PRODUCT) return `[商品 ${spuId}] ${spuName}`
  if (message.contentType === ORDER) return `[订单 ${no}] ${spuName}`
  return typedText(message)
}
function line(house: Owner, message: Message) {
  // The first 16 characters end with the minutes: "2027-01-01T16:05:09" becomes "2027-01-01
  // 16:05".
  const time = localTime(message.time, house.zone).slice(0, 16).replace('T', ' ')
  return `${time}  ${message.senderType === ADMIN ? '商家' : '会员'}：${inWords(house, message)}`
}

/** Conversations with such a message, each by its last one. */
const chats = (house: Owner, where: Sql) =>
  house.db
    .all<{ owner: number }>(
      sql`SELECT owner FROM chatMessage WHERE ${where} GROUP BY owner ORDER BY max(time) DESC LIMIT ${most}`,
    )
    .map(({ owner }) => {
      // This depends on find giving the newest message first, as does the reversing in chat. The
      // last message is shown even where an older one is what matched.
      const [last] = chatMessages.find(memberOf(house, owner), {}, { limit: 1 })
      return `${owner}  ${person(house, owner).nickname}  ${line(house, last!)}`
    })

/** The member whose conversation has this number; he is told that the shop has read what he wrote. */
function read(house: Owner, id: string) {
  const member = memberOf(house, Number(id))
  if (!chatMessages.first(member)) refuse(`没有会话 ${id}`)
  // Asked first, so that the member's windows are told of a change only when there is one.
  if (chatMessages.first(member, unread)) {
    house.db.run(sql`UPDATE chatMessage SET isRead = TRUE WHERE owner = ${member.id} AND ${unread}`)
    sendMessage(member, 'kefu_message_read_status_change', {})
  }
  return member
}

export default {
  waits: house => ({ '客服消息：chat <会话号>，或 answer <会话号> <内容>': chats(house, unread) }),
  words: {
    chats: { does: '列出最近的客服会话', run: house => chats(house, sql`TRUE`) },
    chat: {
      asks: '<会话号>',
      does: '查看会话，会员会看到“已读”',
      // read is evaluated before find, so an unknown number is refused before anything is loaded,
      // and the messages come already marked. The newest are then turned round to read downwards
      // in time.
      run: (house, id) =>
        chatMessages
          .find(read(house, id), {}, { limit: most })
          .reverse()
          .map(message => line(house, message)),
    },
    answer: {
      asks: '<会话号> <内容>',
      does: '回复会员',
      run(house, id, text) {
        const answer = { contentType: TEXT, content: JSON.stringify({ text }), senderType: ADMIN }
        // Answering counts as reading, and a refusal here comes before anything is said or
        // notified.
        const member = read(house, id)
        say(member, house.at, answer)
        notice(house, member.id, { type: 'SERVICE', title: '客服回复了你', content: text })
        return [line(house, { ...answer, time: house.at })]
      },
    },
  },
} satisfies Words
