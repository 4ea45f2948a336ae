import { comments } from '../../modules/comment'
import { spus } from '../../modules/spu'
import type { Owner } from '../../owner'
import { replyTo } from '../comments'
import { linkTo } from '../links'
import type { Words } from '../words'

function lastComments(house: Owner) {
  const last = comments.find({ reader: house }, {}, { limit: 20 })
  return last.map(({ id, spuId, scores, content, picUrls, replyContent }) => {
    const reply = replyContent && `回复：${replyContent}`
    const pictures = picUrls.map(address => linkTo(house, address))
    const parts = [id, `${scores} 星`, spus.get(house, spuId).name, content, ...pictures, reply]
    return parts.filter(Boolean).join('  ')
  })
}

export default {
  words: {
    comments: {
      does: '列出最近 20 条评价',
      run: house => [...lastComments(house), 'reply <评价号> <内容>：回复评价'],
    },
    reply: {
      asks: '<评价号> <内容>',
      does: '回复评价，所有人都会看到',
      run(house, id, content) {
        replyTo(house, Number(id), content)
        return [`已回复评价 ${id}：${content}`]
      },
    },
  },
} satisfies Words
