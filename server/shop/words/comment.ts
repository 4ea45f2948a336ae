/*
 * Lets the shop list comments, reply to one and stop showing one. The list is found with the house
 * as its reader, and each line begins with the id that reply and hide expect. Those two only turn
 * the id into a number and leave the change to the shop's comments module.
 */
import { sql } from '../../database'
import { comments } from '../../modules/comment'
import { spus } from '../../modules/spu'
import type { Owner } from '../../owner'
import { hide, replyTo } from '../comments'
import { linkTo } from '../links'
import type { Words } from '../words'

function lastComments(house: Owner, word: string) {
  // instr looks for the word as it stands, so % and _ have no special meaning as they would in
  // LIKE.
  const last = comments.find({ reader: house }, sql`instr(content, ${word}) > 0`, { limit: 20 })
  return last.map(({ id, spuId, scores, content, picUrls, replyContent, isHidden }) => {
    const reply = replyContent && `回复：${replyContent}`
    const pictures = picUrls.map(address => linkTo(house, address))
    const parts = [
      id,
      `${scores} 星`,
      spus.get(house, spuId).name,
      content,
      ...pictures,
      reply,
      isHidden && '已停止公开',
    ]
    // A missing reply, or the note on a comment that is still public, is falsy and drops out
    // without leaving a gap.
    return parts.filter(Boolean).join('  ')
  })
}

export default {
  words: {
    comments: {
      asks: '[词]',
      does: '列出最近 20 条评价，或含有这个词的',
      run: (house, word = '') => [
        ...lastComments(house, word),
        'reply <评价号> <内容>：回复评价',
        'hide <评价号> <原因>：停止公开',
      ],
    },
    reply: {
      asks: '<评价号> <内容>',
      does: '回复评价，所有人都会看到',
      run(house, id, content) {
        replyTo(house, Number(id), content)
        return [`已回复评价 ${id}：${content}`]
      },
    },
    hide: {
      asks: '<评价号> <原因>',
      does: '停止公开评价，并告诉作者原因',
      run(house, id, reason) {
        hide(house, Number(id), reason)
        return [`评价 ${id} 已停止公开`]
      },
    },
  },
} satisfies Words
